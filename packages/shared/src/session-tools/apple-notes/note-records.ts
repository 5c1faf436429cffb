/*
 * Turns what the Notes scripts print into Note objects, and those into the text that the agent
 * reads. Fields are told apart by position alone, so rowToSummary must keep the order in which the
 * scripts write them.
 */
import { onOneLine } from '@ostral/core/text/quoted-text';

/**
 * Code points 30 and 29, which the scripts set as FS and RS. Both sides must change together.
 */
const FIELD_SEP = '\u001e';
const RECORD_SEP = '\u001d';

export const NOTE_FIELDS = 8;
/** With the plain text and the HTML body. */
export const FULL_NOTE_FIELDS = 10;

export type Note = ReturnType<typeof rowToSummary>;

function rowToSummary(fields: string[]) {
  const [id = '', title, folder, createdAt, updatedAt = '', locked, shared, snippet, plaintext, html] =
    fields;
  const isTrue = (flag?: string) => flag?.toLowerCase() === 'true';
  return {
    id,
    title,
    folder,
    createdAt,
    updatedAt,
    passwordProtected: isTrue(locked),
    shared: isTrue(shared),
    snippet,
    plaintext,
    html,
  };
}

export function parseRecords(output: string, fieldCount: number): Note[] {
  // Each record ends with its separator, so the last piece is empty or only a line feed. Dropping
  // it makes the output of an empty list no records at all.
  return output
    .split(RECORD_SEP)
    .filter((record) => record.trim())
    .map((record) => {
      const fields = record.split(FIELD_SEP);
      // More fields than asked for are accepted, fewer are not: a record of 8 fails where a full
      // note is expected.
      if (fields.length < fieldCount)
        throw new Error(`Malformed AppleScript record: expected ${fieldCount} fields, got ${fields.length}`);
      return rowToSummary(fields);
    });
}

function formatSummary(note: Note, index: number): string {
  const flags = [note.passwordProtected && 'locked', note.shared && 'shared'].filter(Boolean).join(', ');
  return [
    `${index + 1}. ${onOneLine(note.title ?? '') || '(untitled)'}${flags && ` (${flags})`}`,
    `ID: ${note.id}`,
    `Folder: ${note.folder || '(unknown)'}`,
    `Updated: ${note.updatedAt || 'unknown'}`,
    ...(note.snippet ? [`Snippet: ${onOneLine(note.snippet)}`] : []),
  ].join('\n   ');
}

export function formatAppleNotesSummaries(title: string, notes: Note[]): string {
  // Without notes the joined text is empty, which brings in the substitute.
  return `${title}\n\n${notes.map(formatSummary).join('\n\n') || 'No notes found.'}`;
}

export function formatAppleNotesRead(note: Note): string {
  return [
    `Apple Notes note: ${onOneLine(note.title ?? '') || '(untitled)'}`,
    `ID: ${note.id}`,
    `Folder: ${note.folder || '(unknown)'}`,
    `Created: ${note.createdAt || 'unknown'}`,
    `Updated: ${note.updatedAt || 'unknown'}`,
    '',
    'Plaintext:',
    note.plaintext || '(empty)',
    ...(note.html ? ['', 'HTML:', note.html] : []),
  ].join('\n');
}
