const MAX_NAME_LENGTH = 60;
/** Quoted names can hold what parts recipients elsewhere. */
const RECIPIENT = /(?:"(?:[^"\\]|\\.)*"|\\?[^,;\r\n])+/gs;
/** All between the recipient before and an address in angle brackets. */
const NAME_WITH_COMMA = /(?![\s,])(?<=(?:^|;|[@>][^,@<>]*,)[\s,]*)[^,;"<>@\r\n]+,[^;"<>@\r\n]*(?=<)/gm;
const NAMED = /^((?:"(?:[^"\\]|\\.)*"|[^"<])+)(<[^<>]*>)$/s;
const WORD = /(?:"(?:[^"\\]|\\.)*"|<[^<>]*>|\S)+/g;
const BARE_ADDRESS = /^[^\s"<>]+@[^\s"<>]+$/;
/** The commas and semicolons of Arabic, Chinese and Japanese keyboards. */
const FOREIGN_SEPARATOR = /("(?:[^"\\]|\\.)*")|([،，、])|[؛；]/gs;
/** A row that was copied from a workbook. */
const ROW = /^.*\t.*$/gm;
/** Also those that a screen draws as blanks. */
const BLANKS = /[\s\u2800]+/g;

/** An address in somebody's name would pass for theirs, and a long name would push their own out of sight. */
function dropMisleadingName(recipient: string): string {
  const [, name = '', address = ''] = NAMED.exec(recipient) ?? [];
  return name.includes('@') || name.trim().length > MAX_NAME_LENGTH ? address : recipient;
}

/** What has an address in it. Without any, the whole row, so that somebody who has none is not left out unseen. */
function recipientsOfRow(row: string): string {
  // The first one follows what was in the field before.
  const pieces = row.split('\t').flatMap((cell) => cell.match(RECIPIENT) ?? []);
  const addresses = pieces.filter((piece) => piece.includes('@'));
  return addresses.join(',') || row;
}

/** Each ends with its address, and often only a blank parts it from the next. */
function separateAddresses(piece: string): string[] {
  const words = piece.match(WORD) ?? [];
  const ends = words.flatMap((word, index) =>
    word.endsWith('>') || (BARE_ADDRESS.test(word) && !words[index + 1]?.startsWith('<')) ? index + 1 : [],
  );
  // With a remark behind it: "ada@example.com (at work)".
  ends.splice(-1, 1, words.length);
  return ends.map((end, index) => words.slice(ends[index - 1] ?? 0, end).join(' '));
}

export function splitRecipients(text: string): string[] {
  const listed = text
    .replace(FOREIGN_SEPARATOR, (_, quoted?: string, comma?: string) => quoted ?? (comma ? ',' : ';'))
    .replace(ROW, recipientsOfRow);
  // Where semicolons or line breaks part the recipients, a comma belongs to a name: "Weber, Jonas <jonas@example.com>; …".
  // With commas alone, "Anna, Bo <bo@example.com>" can be two people, and Anna would be left out unseen.
  const quoted = /[;\r\n]/.test(listed.trim())
    ? listed.replace(NAME_WITH_COMMA, (name) => `"${name.trim()}" `)
    : listed;
  return (quoted.match(RECIPIENT) ?? []).map((piece) => piece.replace(BLANKS, ' ').trim());
}

/** Takes off what an agent or a paste wraps an address in: a Markdown link, "mailto:", angle brackets. */
function normalizeRecipientToken(token: string): string {
  const trimmed = token.trim();
  const target = /^\[[^\]]*\]\(([^)]*)\)$/.exec(trimmed)?.[1]?.trim() || trimmed;
  const address = /^(?:mailto:)?<([^<>]*)>$/i.exec(target)?.[1] ?? target;
  return address.trim().replace(/^(?:mailto:\s*)+/i, '');
}

const tidy = (recipients: string[]) =>
  recipients.map(dropMisleadingName).map(normalizeRecipientToken).filter(Boolean);

/** Of a mail's header, too, where only commas part them, and a stranger's name can hold whole addresses. */
export const parseNormalizedRecipients = (text: string): string[] => tidy(splitRecipients(text));

/** As they are shown and leave. */
export const normalizeRecipients = (text: string): string =>
  tidy(splitRecipients(text).flatMap(separateAddresses)).join(', ');
