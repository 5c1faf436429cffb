/*
 * Writes the AppleScript source for each thing the tools do with Notes; nothing is run here. Every
 * builder passes its statements to script(), which puts the shared handlers before them and wraps
 * them in one block addressed to Notes. Statements run in the order given and hand the note on in
 * the variable theNote, so selectNote or the creation has to come first. Scripts for one note end
 * by returning it in full, and listings return one short record per note.
 */
import { escapeHtml } from '@ostral/core/text/escape-markup';

export type BodyFormat = 'plaintext' | 'html';

/**
 * The start of every script. A record's fields are separated by U+001E and it ends with U+001D, so both are taken
 * out of whatever a note holds. Text is handled outside the blocks addressed to Notes, which would otherwise be
 * asked for the delimiters.
 */
const SETUP_BLOCK = `global FS, RS
set FS to character id 30
set RS to character id 29

on replaceEach(sourceText, targets, replacementText)
  set savedDelimiters to AppleScript's text item delimiters
  set AppleScript's text item delimiters to targets
  set pieces to text items of sourceText
  set AppleScript's text item delimiters to replacementText
  set joined to pieces as text
  set AppleScript's text item delimiters to savedDelimiters
  return joined
end replaceEach

on unframed(sourceText)
  considering case, diacriticals, hyphens, punctuation and white space
    return my replaceEach(sourceText, {FS, RS}, "")
  end considering
end unframed

on twoDigits(amount)
  return text -2 thru -1 of ("0" & (amount as text))
end twoDigits

on formatDate(moment)
  set datePart to ((year of moment) as text) & "-" & my twoDigits((month of moment) as integer) & "-" & my twoDigits(day of moment)
  return datePart & "T" & my twoDigits(hours of moment) & ":" & my twoDigits(minutes of moment) & ":" & my twoDigits(seconds of moment)
end formatDate

on plainTextOf(theNote)
  try
    tell application "Notes" to set noteText to (plaintext of theNote) as text
    return my unframed(noteText)
  on error
    return ""
  end try
end plainTextOf

on recordForNote(theNote)
  set {folderName, createdText, updatedText, lockedText, sharedText} to {"", "", "", "false", "false"}
  tell application "Notes"
    set noteId to (id of theNote) as text
    set noteTitle to (name of theNote) as text
    try
      set noteContainer to container of theNote
      set folderName to (name of noteContainer) as text
    end try
    try
      set createdText to my formatDate(get creation date of theNote)
    end try
    try
      set updatedText to my formatDate(get modification date of theNote)
    end try
    try
      set lockedText to (password protected of theNote) as text
    end try
    try
      set sharedText to (shared of theNote) as text
    end try
  end tell
  set snippetText to my replaceEach(my plainTextOf(theNote), {return, linefeed, tab}, " ")
  if (length of snippetText) > 280 then set snippetText to text 1 thru 280 of snippetText
  return noteId & FS & my unframed(noteTitle) & FS & my unframed(folderName) & FS & createdText & FS & updatedText & FS & lockedText & FS & sharedText & FS & snippetText
end recordForNote

on fullRecordForNote(theNote, htmlText)
  return my recordForNote(theNote) & FS & my plainTextOf(theNote) & FS & my unframed(htmlText) & RS
end fullRecordForNote
`;

/**
 * The empty HTML still fills the tenth field, without which the parser would reject the record.
 * "my" sends the call to the script's own handler instead of to Notes.
 */
const RETURN_NOTE = 'return my fullRecordForNote(theNote, "")';

/** The only way in which a value enters a script, so none can end its literal or add a statement. */
function asStringLiteral(value: string): string {
  // Quotes and backslashes are escaped in a single pass, so a backslash that was just added is not
  // doubled again: say "hi" becomes say \"hi\" between the outer quotes.
  return `"${value.replace(/["\\]/g, '\\$&')}"`;
}

/**
 * One div for each line: "a < b", an empty line and "c" become <div>a &lt;
 * b</div><div><br></div><div>c</div>. The <br> gives an empty line its height, as an empty div
 * would collapse.
 */
function plaintextToHtml(text: string): string {
  return text
    .split(/\r?\n/)
    .map((line) => `<div>${escapeHtml(line) || '<br>'}</div>`)
    .join('');
}

/**
 * HTML goes in as written, escaped only for the literal. Any other body is first turned into HTML,
 * the form in which Notes takes it.
 */
function bodyLiteral(body: string, format: BodyFormat = 'plaintext'): string {
  return asStringLiteral(format === 'html' ? body : plaintextToHtml(body));
}

function script(...statements: string[]): string {
  // The handlers stand before the tell block, because AppleScript does not allow them to be
  // defined inside one.
  return `${SETUP_BLOCK}\ntell application "Notes"\n${statements.map((statement) => `  ${statement}\n`).join('')}end tell\n`;
}

function selectNote(noteId: string): string {
  return `set theNote to note id ${asStringLiteral(noteId)}`;
}

/** Setting the body of a note writes all of it anew, and so deletes what only Notes can put there. */
const REFUSE_ATTACHMENTS =
  'if (count of attachments of theNote) > 0 then error "This note was left unchanged: it has attachments, which a change of its text would delete. Create another note for the text, or ask the user to add it in Notes."';

/**
 * The filter is inserted as AppleScript source, so a caller must already have made literals of the
 * values in it. An empty folder name counts as none and lists every note.
 */
function listing(folder: string | undefined, filter = ''): string {
  return script(
    `set foundNotes to (every note${folder ? ` of folder ${asStringLiteral(folder)}` : ''}${filter})`,
    'set outputText to ""',
    'repeat with theNote in foundNotes',
    '  set outputText to outputText & my recordForNote(contents of theNote) & RS',
    'end repeat',
    'return outputText',
  );
}

export function buildListScript({ folder }: { folder?: string }): string {
  return listing(folder);
}

export function buildSearchScript({ query, folder }: { query: string; folder?: string }): string {
  const text = asStringLiteral(query);
  // The leading space matters, since the filter is joined directly to "every note" or to the
  // folder's name.
  return listing(folder, ` whose plaintext contains ${text} or name contains ${text}`);
}

export function buildReadScript({ noteId, includeHtml }: { noteId: string; includeHtml?: boolean }): string {
  // The HTML body is fetched only on request. Otherwise its field stays empty and the formatted
  // note has no HTML section.
  return script(
    selectNote(noteId),
    includeHtml ? 'return my fullRecordForNote(theNote, (body of theNote) as text)' : RETURN_NOTE,
  );
}

export function buildCreateScript({
  title,
  body,
  folder,
  bodyFormat,
}: {
  title: string;
  body: string;
  folder?: string;
  bodyFormat?: BodyFormat;
}): string {
  // An empty folder name also means the default folder. Reading the new note back gives the agent
  // its ID for later calls.
  return script(
    `set targetFolder to ${folder ? `folder ${asStringLiteral(folder)}` : 'default folder of default account'}`,
    `set theNote to make new note at targetFolder with properties {name:${asStringLiteral(title)}, body:${bodyLiteral(body, bodyFormat)}}`,
    RETURN_NOTE,
  );
}

export function buildAppendScript({
  noteId,
  text,
  separator = '\n\n',
}: {
  noteId: string;
  text: string;
  separator?: string;
}): string {
  // The check for attachments raises an error, which ends the script before the body is set. The
  // separator is converted together with the text: the default and "x" give two empty divs with
  // <br> and then <div>x</div>.
  return script(
    selectNote(noteId),
    REFUSE_ATTACHMENTS,
    `set body of theNote to ((body of theNote) as text) & ${bodyLiteral(separator + text)}`,
    RETURN_NOTE,
  );
}

export function buildUpdateScript({
  noteId,
  title,
  body,
  bodyFormat,
}: {
  noteId: string;
  title?: string;
  body?: string;
  bodyFormat?: BodyFormat;
}): string {
  // The check comes before both changes, so a refused update leaves the title alone as well. A new
  // title by itself needs no check, as it does not rewrite the body. An empty body is still a
  // body: it becomes <div><br></div>.
  return script(
    selectNote(noteId),
    ...(body === undefined ? [] : [REFUSE_ATTACHMENTS]),
    ...(title === undefined ? [] : [`set name of theNote to ${asStringLiteral(title)}`]),
    ...(body === undefined ? [] : [`set body of theNote to ${bodyLiteral(body, bodyFormat)}`]),
    RETURN_NOTE,
  );
}
