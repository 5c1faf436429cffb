/** One that has no end reaches to the end of the mail. */
const UNSEEN = /<!--.*?(?:-->|$)|<(title|style|script)\b.*?(?:<\/\1\s*>|$)/gis;
/** Read without it, the words would stand. */
const STRIKE_TAG = /<\/?(?:s|strike|del)\b[^<>]*>/gi;
/** These stand within a line, as in "<b>Bo</b>,". Any other tag parts two words. */
const INLINE_TAG = /<\/?(?:a|b|i|u|em|strong|span|font)\b[^<>]*>/gi;

/** HTML has two thousand names for signs. These, each before its sign, are the ones that stand in letters. */
const SIGNS = new Map(
  `amp& lt< gt> quot" apos' euro€ pound£ sect§ deg° middot· bull• hellip… ndash– mdash— lsquo‘ rsquo’ sbquo‚
  ldquo“ rdquo” bdquo„ laquo« raquo» szligß oslashø OslashØ aeligæ AEligÆ`
    .split(/\s+/)
    .map((sign) => [sign.slice(0, -1), sign.slice(-1)] as const),
).set('nbsp', ' ');
const ACCENTS = new Map(
  Object.entries({
    uml: '\u0308',
    acute: '\u0301',
    grave: '\u0300',
    circ: '\u0302',
    tilde: '\u0303',
    cedil: '\u0327',
    ring: '\u030a',
  }),
);

function signOf(written: string, digits?: string, name = ''): string {
  if (digits) {
    const code = Number(digits.replace(/^x/i, '0x'));
    return code <= 0x10ffff ? String.fromCodePoint(code) : written;
  }
  const accent = ACCENTS.get(name.slice(1));
  return SIGNS.get(name) ?? (accent ? `${name[0]}${accent}`.normalize() : written);
}

/** What a reader sees of a mail, on one line. */
export function htmlText(html: string): string {
  return html
    .replace(UNSEEN, '')
    .replace(STRIKE_TAG, '~~')
    .replace(INLINE_TAG, '')
    .replace(/<[^<>]*>/g, ' ')
    .replace(/&(?:#(x[\da-f]+|\d+)|([a-z]+));/gi, signOf)
    .replace(/\s+/g, ' ')
    .trim();
}
