import { drawFigures } from './raised-figures';

/** Of several parts of one name, commas stand between them. */
type PartReader = (name: string) => string;
/** A setting of the part itself. Undefined is the usual one. */
type SettingReader = (name: string) => string | undefined;

/** Stands around a fraction until the equation is whole. */
const EDGE = '\u2063';
const NEEDED_EDGE = new RegExp(`(?<=[\\p{L}\\d)])${EDGE}+(?=[\\p{L}\\d(√])`, 'gu');

const inBrackets = (text: string) => (text.length > 1 ? `(${text})` : text);
const inFraction = (text: string) => (/^[\d.,]+$/.test(text) ? text : inBrackets(text));
const below = (text: string) => text && (drawFigures(text, 'sub') ?? `_${inBrackets(text)}`);
const above = (text: string) => text && (drawFigures(text, 'sup') ?? `^${inBrackets(text)}`);

/** How the parts of an equation stand to each other, on one line. Without it, a fraction a/b is "ab". */
export const EQUATION_FORMS: Record<string, (part: PartReader, setting: SettingReader) => string> = {
  'm:f': (part, setting) => {
    const line = setting('m:type') === 'noBar' ? '¦' : '/';
    return EDGE + inFraction(part('m:num')) + line + inFraction(part('m:den')) + EDGE;
  },
  'm:sSup': (part) => part('m:e') + above(part('m:sup')),
  'm:sSub': (part) => part('m:e') + below(part('m:sub')),
  'm:sSubSup': (part) => part('m:e') + below(part('m:sub')) + above(part('m:sup')),
  'm:sPre': (part) => above(part('m:sup')) + below(part('m:sub')) + part('m:e'),
  'm:limLow': (part) => part('m:e') + below(part('m:lim')),
  'm:rad': (part) => {
    const degree = part('m:deg');
    return `${drawFigures(degree, 'sup') ?? degree}√${inFraction(part('m:e'))}`;
  },
  'm:acc': (part, setting) => part('m:e') + (setting('m:chr') ?? '\u0302'),
  'm:bar': (part, setting) => part('m:e') + (setting('m:pos') === 'top' ? '\u0305' : '\u0332'),
  'm:func': (part) => `${part('m:fName')} ${part('m:e')}`,
  'm:nary': (part, setting) =>
    `${setting('m:chr') ?? '∫'}${below(part('m:sub'))}${above(part('m:sup'))} ${part('m:e')}`,
  'm:d': (part, setting) => (setting('m:begChr') ?? '(') + part('m:e') + (setting('m:endChr') ?? ')'),
  'm:eqArr': (part) => part('m:e'),
  'm:m': (part) => part('m:mr'),
  'm:mr': (part) => `[${part('m:e')}]`,
};

/** Of a whole equation. The number 2¾ is "2 3/4", since "23/4" is another. */
export const writeEquation = (text: string) => text.replace(NEEDED_EDGE, ' ').replaceAll(EDGE, '');
