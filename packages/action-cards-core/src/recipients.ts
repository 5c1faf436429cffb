const MAX_NAME_LENGTH = 60;
/** Quoted names can hold what parts recipients elsewhere. */
const RECIPIENT = /(?:"(?:[^"\\]|\\.)*"|\\?[^,;\r\n])+/gs;
/** All between the recipient before and an address in angle brackets. */
const NAME_WITH_COMMA =
  /(?![\s,])(?<=(?:^|;|[@>][^,@<>]*,)[\s,]*)[^,;"<>@\r\n]+,[^;"<>@\r\n]*[^\s,;"<>@]\s*(?=<)/gm;
const NAMED = /^((?:"(?:[^"\\]|\\.)*"|[^"<])+)(<[^<>]*>)[^<>]*$/s;
const WORD = /(?:"(?:[^"\\]|\\.)*"|<[^<>]*>|\S)+/g;
/** Perhaps a Markdown link's target. Within quotes, or before an address in angle brackets, it is a name instead. */
const BARE_ADDRESS =
  /"(?:[^"\\]|\\.)*"|<[^<>]*>|(?<![^\s,;])(?:\[[^[\]]*\])?\(?(?:mailto:)?([^\s"<>()[\],;]+@[^\s"<>()[\],;]+)\)?(?![^\s,;]|\s*<)/gis;
/** The commas and semicolons of Arabic, Chinese and Japanese keyboards. */
const FOREIGN_SEPARATOR = /("(?:[^"\\]|\\.)*")|([،，、])|[؛；]/gs;
/** A row that was copied from a workbook. */
const ROW = /^.*\t.*$/gm;
/** A screen draws it as a blank. */
const EMPTY_BRAILLE = /\u2800/g;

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

/** Each ends with its address in angle brackets, and often only a blank parts it from the next. */
function separateAddresses(piece: string): string[] {
  const words = piece.match(WORD) ?? [];
  const ends = words.flatMap((word, index) => (word.endsWith('>') ? index + 1 : []));
  // With a remark behind it: "ada@example.com (at work)".
  ends.splice(-1, 1, words.length);
  return ends.map((end, index) => words.slice(ends[index - 1] ?? 0, end).join(' '));
}

const withUsualSeparators = (text: string): string =>
  text
    .replace(EMPTY_BRAILLE, ' ')
    .replace(FOREIGN_SEPARATOR, (_, quoted?: string, comma?: string) => quoted ?? (comma ? ',' : ';'))
    .replace(ROW, recipientsOfRow);

function splitListed(listed: string): string[] {
  // Where semicolons or line breaks part the recipients, a comma belongs to a name: "Weber, Jonas <jonas@example.com>; …".
  // With commas alone, "Anna, Bo <bo@example.com>" can be two people, and Anna would be left out unseen.
  const quoted = /[;\r\n]/.test(listed.trim())
    ? listed.replace(NAME_WITH_COMMA, (name) => `"${name.trim()}" `)
    : listed;
  return (quoted.match(RECIPIENT) ?? []).map((piece) => piece.replace(/\s+/g, ' ').trim());
}

export const splitRecipients = (text: string): string[] => splitListed(withUsualSeparators(text));

/** Takes off what an agent or a paste wraps an address in: a Markdown link, a label such as "E-mail:", angle brackets. */
function normalizeRecipientToken(token: string): string {
  const trimmed = token.trim();
  const target = /^\[[^\]]*\]\(([^)]*)\)$/.exec(trimmed)?.[1]?.trim() || trimmed;
  const address = /^(?:[^"<>@]*:\s*)?<([^<>]*)>$/.exec(target)?.[1] ?? target;
  return address.trim().replace(/^(?:mailto:\s*)+/i, '');
}

const tidy = (recipients: string[]) =>
  recipients.map(dropMisleadingName).map(normalizeRecipientToken).filter(Boolean);

/** Of a mail's header, too, where only commas part them, and a stranger's name can hold whole addresses. */
export const parseNormalizedRecipients = (text: string): string[] => tidy(splitRecipients(text));

/** As they are shown and leave. What stands before an address is its name, with angle brackets or without. */
export function normalizeRecipients(text: string): string {
  const named = withUsualSeparators(text).replace(BARE_ADDRESS, (found, address?: string) =>
    address ? `<${address}>` : found,
  );
  return tidy(splitListed(named).flatMap(separateAddresses)).join(', ');
}
