import { find, type XmlElement } from './xml-tree';

/** Of several parts of one name, commas stand between them. */
type PartReader = (name: string) => string;

const inBrackets = (text: string) => (text.length > 1 ? `(${text})` : text);
const below = (text: string) => text && `_${inBrackets(text)}`;
const above = (text: string) => text && `^${inBrackets(text)}`;

function setting(element: XmlElement, name: string, usual: string): string {
  const property = find(element, `${element.name}Pr`, name);
  return property ? (property.attributes['m:val'] ?? '') : usual;
}

/** How the parts of an equation stand to each other, on one line. Without it, a fraction a/b is "ab". */
export const EQUATION_FORMS: Record<string, (part: PartReader, element: XmlElement) => string> = {
  'm:f': (part) => `${inBrackets(part('m:num'))}/${inBrackets(part('m:den'))}`,
  'm:sSup': (part) => part('m:e') + above(part('m:sup')),
  'm:sSub': (part) => part('m:e') + below(part('m:sub')),
  'm:sSubSup': (part) => part('m:e') + below(part('m:sub')) + above(part('m:sup')),
  'm:limLow': (part) => part('m:e') + below(part('m:lim')),
  'm:rad': (part) => `${part('m:deg')}√${inBrackets(part('m:e'))}`,
  'm:func': (part) => `${part('m:fName')} ${part('m:e')}`,
  'm:nary': (part, element) =>
    `${setting(element, 'm:chr', '∫')}${below(part('m:sub'))}${above(part('m:sup'))} ${part('m:e')}`,
  'm:d': (part, element) =>
    setting(element, 'm:begChr', '(') + part('m:e') + setting(element, 'm:endChr', ')'),
  'm:eqArr': (part) => part('m:e'),
  'm:m': (part) => part('m:mr'),
  'm:mr': (part) => `[${part('m:e')}]`,
};
