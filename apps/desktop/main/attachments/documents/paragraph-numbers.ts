import { attribute, elements } from './xml-elements';

interface Level {
  start: number;
  format: string;
  /** As in "%1.%2", still in XML. */
  text: string;
  isPlain: boolean;
  /** Also behind a new number of the level above. */
  goesOn: boolean;
  styleId: string;
}

interface List {
  levels: Level[];
  /** How far each level has come. Lists of one design go on with each other's. */
  counts: (number | undefined)[];
  /** Levels that this list begins anew, and where. */
  restarts: Map<number, number>;
}

const ROMAN = Object.entries({
  m: 1000,
  cm: 900,
  d: 500,
  cd: 400,
  c: 100,
  xc: 90,
  l: 50,
  xl: 40,
  x: 10,
  ix: 9,
  v: 5,
  iv: 4,
  i: 1,
});

function toRoman(count: number): string {
  let rest = count;
  return ROMAN.map(([digits, value]) => {
    const times = Math.floor(rest / value);
    rest %= value;
    return digits.repeat(times);
  }).join('');
}

/** After "z" comes "aa", then "bb". */
const toLetters = (count: number) =>
  String.fromCharCode(97 + ((count - 1) % 26)).repeat(Math.ceil(count / 26));

function formatCount(count: number, format: string): string {
  if (count < 1) return String(count);
  if (format === 'decimalZero') return String(count).padStart(2, '0');
  const text = format.endsWith('Roman') ? toRoman(count) : format.endsWith('Letter') ? toLetters(count) : '';
  return (format.startsWith('upper') ? text.toUpperCase() : text) || String(count);
}

const setting = (xml: string, name: string) => attribute(elements(xml, name)[0] ?? '', 'w:val');

function readLevel(xml: string): Level {
  return {
    start: Number(setting(xml, 'w:start') || 1),
    format: setting(xml, 'w:numFmt'),
    text: setting(xml, 'w:lvlText'),
    isPlain: xml.includes('<w:isLgl'),
    goesOn: setting(xml, 'w:lvlRestart') === '0',
    styleId: setting(xml, 'w:pStyle'),
  };
}

function readLists(numbering: string): Map<string, List> {
  const designs = elements(numbering, 'w:abstractNum').map((xml) => ({
    id: attribute(xml, 'w:abstractNumId'),
    linkedStyle: setting(xml, 'w:numStyleLink'),
    ownStyle: setting(xml, 'w:styleLink'),
    levels: elements(xml, 'w:lvl').map(readLevel),
    counts: [],
  }));
  return new Map(
    elements(numbering, 'w:num').flatMap((xml): [string, List][] => {
      const named = designs.find(({ id }) => id === setting(xml, 'w:abstractNumId'));
      const design = named?.linkedStyle
        ? designs.find(({ ownStyle }) => ownStyle === named.linkedStyle)
        : named;
      if (!design) return [];
      const levels = [...design.levels];
      const restarts = new Map<number, number>();
      for (const override of elements(xml, 'w:lvlOverride')) {
        const depth = Number(attribute(override, 'w:ilvl'));
        const [level] = elements(override, 'w:lvl');
        if (level) levels[depth] = readLevel(level);
        const start = setting(override, 'w:startOverride');
        if (start) restarts.set(depth, Number(start));
      }
      return [[attribute(xml, 'w:numId'), { levels, restarts, counts: design.counts }]];
    }),
  );
}

/** The number of the list's next paragraph at this depth. A bullet has none. */
function countOn({ levels, counts, restarts }: List, depth: number): string | undefined {
  const level = levels[depth];
  if (!level || level.format === 'bullet') return undefined;
  const last = restarts.has(depth) ? undefined : counts[depth];
  counts[depth] = last === undefined ? (restarts.get(depth) ?? level.start) : last + 1;
  restarts.delete(depth);
  for (const deeper of counts.keys())
    if (deeper > depth && !levels[deeper]?.goesOn) counts[deeper] = undefined;
  return level.text.replace(/%(\d)/g, (_, place: string) => {
    const { start = 1, format = '' } = levels[Number(place) - 1] ?? {};
    return formatCount(counts[Number(place) - 1] ?? start, level.isPlain ? '' : format);
  });
}

/**
 * Writes each number of a list or heading into its paragraph, as the document shows it. A document stores none: it is
 * counted out anew each time, while people and cross-references name clauses by it.
 */
export function writeParagraphNumbers(document: string, numbering: string, styles: string): string {
  const lists = readLists(numbering);
  if (lists.size === 0) return document;
  const styleById = new Map(elements(styles, 'w:style').map((xml) => [attribute(xml, 'w:styleId'), xml]));
  /** A style takes from those that it is based on what it does not say itself. */
  const inStyle = (styleId: string, name: string, seen: string[] = []): string => {
    const style = styleById.get(styleId);
    if (!style || seen.includes(styleId)) return '';
    return setting(style, name) || inStyle(setting(style, 'w:basedOn'), name, [...seen, styleId]);
  };

  // A tracked change ends with the properties as they were.
  return document.replace(
    /<w:pPr>(.*?)(?:<w:pPrChange\b.*?<\/w:pPrChange>)?<\/w:pPr>/gs,
    (whole, properties: string) => {
      const styleId = setting(properties, 'w:pStyle');
      const list = lists.get(setting(properties, 'w:numId') || inStyle(styleId, 'w:numId'));
      if (!list) return whole;
      const ownDepth = list.levels.findIndex((level) => styleId && level.styleId === styleId);
      const depth = setting(properties, 'w:ilvl') || inStyle(styleId, 'w:ilvl') || Math.max(ownDepth, 0);
      const number = countOn(list, Number(depth));
      if (number === undefined) return whole;
      // A deleted clause keeps its number until the deletion is accepted. The reader would join it to the next one.
      const kept = properties.replace(/<\/?w:(?:del|moveFrom)\b[^>]*>/g, '');
      // In no list, since the reader would count again.
      return `<w:pPr><w:numPr><w:ilvl w:val="0"/><w:numId w:val="0"/></w:numPr>${kept}</w:pPr><w:r><w:t xml:space="preserve">${number} </w:t></w:r>`;
    },
  );
}
