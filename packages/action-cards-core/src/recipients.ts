/*
 * Each address is somebody, who is named by the words before it on the same line, back to the one before, or else by those
 * behind it. Words that belong to no address are somebody whose address is missing.
 */

const MAX_NAME_LENGTH = 60;
/** Where one of a pair was deleted, the other does not reach to the name of the next recipient. */
const OPENING_QUOTE = String.raw`(?<![^\s\p{Po}\p{Ps}>|])"`;
const QUOTED = String.raw`${OPENING_QUOTE}(?:[^"\\]|\\.)*"(?![\p{L}\p{N}])`;
/** Quoted names can hold what parts recipients elsewhere. */
const RECIPIENT = new RegExp(`(?:${QUOTED}|[^,;\\r\\n])+`, 'gsu');
const LINE = new RegExp(`(?:${QUOTED}|[^;\\r\\n\\u2028])+`, 'gsu');
/** A comma within brackets belongs to what they hold. */
const PIECE = new RegExp(`(?:${QUOTED}|\\([^()]*\\)|\\[[^[\\]]*\\]|[^,])+`, 'gsu');
const BEFORE_ADDRESS_IN_BRACKETS = /^.*@.*(?=<[^<>]*>[^<>]*$)/s;

const EDGE = String.raw`\s"<>()[\],;:|‹›\x60`;
/** A whole word: a part of one would be somebody else's. */
const ADDRESS = `(?<![^${EDGE}'‘’])[^${EDGE}'‘’][^${EDGE}]*@[^${EDGE}@]*[^${EDGE}'‘’.!?@](?![^${EDGE}'‘’.!?])`;
/**
 * With what it is pasted in: brackets, a Markdown link, "mailto:". Within quotes, or in brackets before another, an
 * address is a name instead.
 */
const WRAPPED_ADDRESS = new RegExp(
  `${QUOTED}|[([‘']${ADDRESS}(?=[)\\]’']\\s*<)|(?:\\[[^[\\]]*\\](?=\\())?(?:[<([‹‘']\\s*)?(?:mailto:\\s*)*(${ADDRESS})\\s*[>)\\]›’']?`,
  'gisu',
);

/** "And" and "or", in English and in the user's language. */
const listJoiners = () =>
  ['en', undefined]
    .flatMap((language) => [
      new Intl.ListFormat(language),
      new Intl.ListFormat(language, { type: 'disjunction' }),
    ])
    .map((list) => list.format(['<', '>']).slice(1, -1).trim())
    .join('|');

let aroundName: RegExp | undefined;

/**
 * Bullets and numbers of a list, labels such as "E-mail:", what joins two recipients, and a bracket before the second.
 * Made at its first use, since the words of a language would hold up every start.
 */
function matchAroundName(): RegExp {
  if (aroundName) return aroundName;
  const joiner = listJoiners();
  aroundName = new RegExp(
    `^(?:[\\s\\-–—•·*|/&+.]+|\\((?![^()]*\\))|(?:\\d+[.)]|${joiner}|[^"()]*:)(?=\\s|$))+|(?:[\\s\\-–—*|/&:]|(?<=\\s)(?:${joiner})(?=\\s*$))+$`,
    'g',
  );
  return aroundName;
}

const LETTER = /\p{L}/u;
/** What would end a name, or part it in two. */
const NEEDS_QUOTES = /[,;:<>@()[\]\\"،，、؛；]/;

/** Nobody sees them, and with one of them an address is another. */
const UNSEEN = /[\u00ad\u200b\u200e\u200f\u202a-\u202e\u2060-\u2069\ufeff]/g;
/** A screen draws it as a blank. */
const EMPTY_BRAILLE = /\u2800/g;
const SINGLE_QUOTED_NAME = /(?<![^\s,;])'([^"<>@;\r\n]*)'(?=\s*<)/g;
/** The next one was pasted right behind an address, the end of which only a capital or a quotation mark tells. */
const RUN_ON =
  /(?=["\p{Lu}\p{Lo}])(?<=@[\p{L}\p{N}.-]{1,99}\.[a-z]{2,20})(?="?[\p{Lu}\p{Lo}][^.@\s<>]*[\s<])/gu;
/** "<bo@example.com<mailto:bo@example.com>>" is how a link leaves Outlook as text. */
const LINK_IN_BRACKETS = /<([^<>]*)<[^<>]*>\s*>/g;
/** A link can bring a subject along. */
const LINK_PARAMETERS = /\?(?<=mailto:[^\s<>?]+\?)[^\s<>()[\]"]*/gi;
/** An address there is one: of a cell with several lines, or of a list out of a program. Before another it would be a name. */
const QUOTED_ALONE = new RegExp(`(${QUOTED})(?=\\s*(?:[,;\\t\\r\\n\\]]|$))|${QUOTED}`, 'gsu');
/** Of Chinese and Japanese keyboards. */
const WIDE_SIGN = /[（），．：；＜＞＠]/g;
/** The other commas and semicolons of Arabic, Chinese and Japanese keyboards. */
const FOREIGN_SEPARATOR = new RegExp(`(${QUOTED})|([،、])|؛`, 'gsu');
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
  const addresses = pieces.filter((piece) => piece.includes('@'));
  return addresses.join(',') || row;
}

const withUsualSigns = (text: string): string =>
  text
    .replace(UNSEEN, '')
    .replace(EMPTY_BRAILLE, ' ')
    .replace(WIDE_SIGN, (sign) => sign.normalize('NFKC'))
    .replace(/[“”„]/g, '"')
    .replace(RUN_ON, ', ')
    .replace(SINGLE_QUOTED_NAME, '"$1"')
    .replace(LINK_IN_BRACKETS, '<$1>')
    .replace(LINK_PARAMETERS, '')
    .replace(QUOTED_ALONE, (quoted, alone?: string) => (alone?.includes('@') ? alone.slice(1, -1) : quoted))
    .replace(FOREIGN_SEPARATOR, (_, quoted?: string, comma?: string) => quoted ?? (comma ? ',' : ';'))
    .replace(ROW, recipientsOfRow);

const onOneLine = (text: string) => text.replace(/\s+/g, ' ').trim();

/**
 * An address in somebody's name would pass for theirs, and a long name would push their own out of sight. A remark in
 * brackets, such as "(difficult)", is not for everybody who gets the mail.
 */
function readName(text = ''): string {
  const unquoted = text
    .replace(matchAroundName(), '')
    .replace(/^\([^()]*\)$/, '')
    .replace(/"((?:[^"\\]|\\.)*)"|"/gs, (_, quoted = '') => quoted.replace(/\\(.)/gs, '$1'));
  const name = onOneLine(unquoted);
  return name.includes('@') || name.length > MAX_NAME_LENGTH || !LETTER.test(name) ? '' : name;
}

/** Each name stands before its address, or else each stands behind it. */
function readPiece(piece: string): Recipient[] {
  const found = [...piece.matchAll(WRAPPED_ADDRESS)].filter(([, address]) => address);
  if (found.length === 0) return [{ name: onOneLine(piece) }];
  const ends = [0, ...found.map(({ index, 0: { length } }) => index + length)];
  const texts = ends.map((end, index) => piece.slice(end, found[index]?.index));
  const [first = '', rest = ''] = [texts[0], texts.at(-1)];
  const isBehind = !LETTER.test(first) && LETTER.test(rest);
  const recipients = found.map(([, address], index) => ({
    address,
    name: readName(texts[isBehind ? index + 1 : index]),
  }));
  // Neither a telephone number nor a remark such as "(at work)".
  const isSomebody = !isBehind && LETTER.test(rest) && !rest.trimEnd().endsWith(')');
  return isSomebody ? [...recipients, { name: onOneLine(rest) }] : recipients;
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
  for (const piece of line.match(PIECE)?.filter((text) => LETTER.test(text)) ?? []) {
    const [first, ...others] = readPiece(piece);
    while (first?.address && first.name) {
      const before = recipients.at(-1);
      // What is left of an address is somebody, too.
      if (!before || before.address || before.name.includes('@')) break;
      if (!isListed && !namesAlso(first, before.name)) break;
      first.name = `${readName(before.name)}, ${first.name}`;
      recipients.pop();
    }
    if (first) recipients.push(first, ...others);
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
