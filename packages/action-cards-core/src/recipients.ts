/*
 * Semicolons, the ends of lines and commas part recipients. Each address is somebody, named by the words before it. Words that
 * belong to no address are somebody whose address is missing.
 */

const MAX_NAME_LENGTH = 60;
/** Where one of a pair was deleted, the other does not reach to the name of the next recipient. */
const QUOTED = String.raw`(?<![^\s\p{Po}\p{Ps}>|])"(?:[^"\\]|\\.)*"(?![\p{L}\p{N}])`;
/** Quoted names and what stands in brackets can hold any sign. */
const between = (separators: string) =>
  new RegExp(String.raw`(?:${QUOTED}|\([^()]*\)|[^${separators}])+`, 'gu');
const LINE = between(String.raw`;\r\n`);
const PIECE = between(',');
const RECIPIENT = between(String.raw`,;\r\n`);
const BEFORE_ADDRESS_IN_BRACKETS = /^.*@.*(?=<[^<>]*>[^<>]*$)/s;

const EDGE = String.raw`\s"<>()[\],;:|‹›\x60`;
/** From the beginning of a word: a part of an address would be somebody else's. */
const ADDRESS = new RegExp(`(?<![^${EDGE}'‘’])[^${EDGE}'‘’][^${EDGE}]*@[^${EDGE}@?]*[^${EDGE}'‘’.!?@]`, 'g');
/** An address in the name of another is nobody's, and leaves only the sign by which the name is refused. */
const NAME_WITH_ADDRESS = /(?:"[^"]*@[^"]*"|\([^()]*@[^()]*\))(?=[^@"(<]*<)/g;
/** Number and bullet of a list, labels such as "E-mail:", and what is left of brackets and links. */
const AROUND_NAME = /^(?:[^\p{L}\p{N}"([@]|\d+[.)]\s|.*:\s)+|(?:[\s([<:|*/–—'-]|mailto:)+$/giu;
/** Without brackets or a capital, words such as an "and" before the last of a list are no name. */
const NAME = /[<(\p{Lu}\p{Lo}]/u;
const LETTER = /\p{L}/u;
/** What would end a name, or part it in two. */
const NEEDS_QUOTES = /[,;:<>@()[\]\\"،，、؛；]/;

/** Nobody sees them, and with one of them an address is another. */
const UNSEEN = /[\u00ad\u200b\u200e\u200f\u202a-\u202e\u2060-\u2069\ufeff]/g;
/** Of Arabic, Chinese and Japanese keyboards. */
const FOREIGN_SIGN = /[（），．：；＜＞＠،؛]/g;
/** The next one was pasted right behind an address, the end of which only a capital or a quotation mark tells. */
const RUN_ON =
  /(?=["\p{Lu}\p{Lo}])(?<=@[\p{L}\p{N}.-]{1,99}\.[a-z]{2,20})(?="?[\p{Lu}\p{Lo}][^.@\s<>]*[\s<])/gu;
/** Of a Markdown link, such as "[Mail](mailto:ada@example.com)". */
const LINK_TEXT = /\[[^[\]]*\](?=\()/g;
/** A row that was copied from a workbook. */
const ROW = /^.*\t.*$/gm;

/** Who has no address is kept as they were written, so that they are not left out unseen. */
interface Recipient {
  name: string;
  address?: string;
}

/** What has an address in it. Without any, the whole row. */
function recipientsOfRow(row: string): string {
  // The first one follows what was in the field before.
  const pieces = row.split('\t').flatMap((cell) => cell.match(RECIPIENT) ?? []);
  return pieces.filter((piece) => piece.includes('@')).join(',') || row;
}

const withUsualSigns = (text: string): string =>
  text
    .replace(UNSEEN, '')
    .replace(FOREIGN_SIGN, (sign) => ({ '،': ',', '؛': ';' })[sign] ?? sign.normalize('NFKC'))
    .replace(/[“”„]/g, '"')
    .replace(RUN_ON, ', ')
    .replace(LINK_TEXT, '')
    .replace(ROW, recipientsOfRow);

const onOneLine = (text: string) => text.replace(/[\s\u2800]+/g, ' ').trim();

/** An address in somebody's name would pass for theirs, and a long name would push their own out of sight. */
function readName(text: string): string {
  const name = onOneLine(
    text
      .replace(AROUND_NAME, '')
      .replace(/"((?:[^"\\]|\\.)*)"|"/gs, '$1')
      .replace(/\\(.)/gs, '$1'),
  );
  return name.includes('@') || name.length > MAX_NAME_LENGTH || !LETTER.test(name) ? '' : name;
}

function readPiece(piece: string): Recipient[] {
  const text = piece.replace(NAME_WITH_ADDRESS, '@');
  let end = 0;
  const found: Recipient[] = [...text.matchAll(ADDRESS)].map(({ 0: address, index }) => {
    const words = text.slice(end, index);
    end = index + address.length;
    return { address, name: NAME.test(words) ? readName(words) : '' };
  });
  // Neither the subject that a link brings along, nor the bracket behind an address, nor a remark such as "(at work)".
  const rest = text.slice(end).replace(/^\?\S*|^[\s>)\]]+|\([^()]*\)/g, '');
  return LETTER.test(rest) ? [...found, { name: onOneLine(found.length > 0 ? rest : piece) }] : found;
}

const lettersOf = (text: string) =>
  text
    .normalize('NFKD')
    .toUpperCase()
    .replace(/\P{L}/gu, '')
    .replace(/(?<=[AOU])E/g, '');

/** As "Müller" is in "Klaus <k.mueller@example.com>". "Ann, Anna <anna@example.com>" is two people. */
const namesAlso = ({ name, address = '' }: Recipient, before: string) =>
  lettersOf(address.replace(/@.*/, '')).includes(lettersOf(before)) &&
  !lettersOf(name).includes(lettersOf(before));

/**
 * Where semicolons or line breaks part the recipients, a comma belongs to a name: "Weber, Jonas <jonas@example.com>; …".
 * With commas alone, "Anna, Bo <bo@example.com>" is two people, unless the address names both.
 */
function readLine(line: string, isListed: boolean): Recipient[] {
  const recipients: Recipient[] = [];
  for (const [first, ...others] of (line.match(PIECE) ?? []).map(readPiece)) {
    if (!first) continue;
    const before = recipients.at(-1);
    const isNamedBefore =
      first.address && first.name && before && !before.address && !before.name.includes('@');
    if (isNamedBefore && (isListed || namesAlso(first, before.name))) {
      first.name = `${readName(before.name)}, ${first.name}`;
      recipients.pop();
    }
    recipients.push(first, ...others);
  }
  return recipients;
}

function writeRecipient({ name, address }: Recipient): string {
  if (!address || !name) return address ?? name;
  return `${NEEDS_QUOTES.test(name) ? `"${name.replace(/[\\"]/g, '\\$&')}"` : name} <${address}>`;
}

/** Each is there once, with the name that one of several mentions has. */
function readRecipients(text: string): Recipient[] {
  const listed = withUsualSigns(text).trim();
  const isListed = /[;\r\n]/.test(listed);
  const people = new Map<string, Recipient>();
  for (const person of (listed.match(LINE) ?? []).flatMap((line) => readLine(line, isListed))) {
    const key = person.address?.toLowerCase() ?? person.name;
    if (!people.get(key)?.name) people.set(key, person);
  }
  return [...people.values()];
}

export const listRecipients = (text: string): string[] => readRecipients(text).map(writeRecipient);

/** As they are shown and leave. */
export const normalizeRecipients = (text: string): string => listRecipients(text).join(', ');

/** For those who take no names. Who has no address is there by name, and is refused. */
export const recipientAddresses = (text: string): string[] =>
  readRecipients(text).map(({ name, address }) => address ?? name);

const WHOLE_ADDRESS = /^[^@]+@[^@]+\.[^@.]{2,}$/;

/** To whom no mail can go: those with a name alone, or with an address that is only begun. */
export const listUnreachable = (text: string): string[] =>
  readRecipients(text)
    .filter(({ address = '' }) => !WHOLE_ADDRESS.test(address))
    .map(writeRecipient);

/** As they are written, also where the last is only begun. */
export const splitRecipients = (text: string): string[] =>
  (withUsualSigns(text).match(RECIPIENT) ?? []).map(onOneLine);

/** Of a mail's header, too, where only commas part them, and a stranger's name can hold whole addresses. */
export const parseNormalizedRecipients = (text: string): string[] =>
  splitRecipients(text)
    .map((recipient) => normalizeRecipients(recipient.replace(BEFORE_ADDRESS_IN_BRACKETS, '')))
    .filter(Boolean);
