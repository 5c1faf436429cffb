import { formatCount } from '@ostral/core/text/format-count';
import { withSigns } from '@ostral/core/text/symbol-fonts';
import type { WordStyles } from './word-styles';
import { find, findAll, isOn, valueAt, type XmlElement } from './xml-tree';

interface Level {
  start: number;
  format: string;
  /** As in "%1.%2", or a bullet. */
  text: string;
  isPlain: boolean;
  /** Also behind a new number of the level above. */
  goesOn: boolean;
  styleId: string | undefined;
}

interface List {
  levels: Level[];
  /** How far each level has come. Lists of one design go on with each other's. */
  counts: (number | undefined)[];
  /** Levels that this list begins anew, and where. */
  restarts: Map<number, number>;
}

/** What stands before a paragraph. */
interface ListMark {
  number?: string;
  bullet?: string;
  depth: number;
}

function readLevel(level: XmlElement): Level {
  // Newer formats stand first, before one for old programs.
  const { 'w:format': row, 'w:val': format = '' } = findAll(level, 'w:numFmt')[0]?.attributes ?? {};
  return {
    start: Number(valueAt(level, 'w:start') ?? 1),
    format: row ?? format,
    text: withSigns(
      valueAt(level, 'w:lvlText') ?? '',
      find(level, 'w:rPr', 'w:rFonts')?.attributes['w:ascii'],
    ),
    isPlain: isOn(find(level, 'w:isLgl')),
    goesOn: valueAt(level, 'w:lvlRestart') === '0',
    styleId: valueAt(level, 'w:pStyle'),
  };
}

function readLists(numbering: XmlElement | undefined): Map<string, List> {
  const designs = findAll(numbering, 'w:abstractNum').map((design) => ({
    id: design.attributes['w:abstractNumId'],
    linkedStyle: valueAt(design, 'w:numStyleLink'),
    ownStyle: valueAt(design, 'w:styleLink'),
    levels: findAll(design, 'w:lvl').map(readLevel),
    counts: [],
  }));
  return new Map(
    findAll(numbering, 'w:num').flatMap((num): [string, List][] => {
      const named = designs.find(({ id }) => id === valueAt(num, 'w:abstractNumId'));
      const design = named?.linkedStyle
        ? designs.find(({ ownStyle }) => ownStyle === named.linkedStyle)
        : named;
      if (!design) return [];
      const levels = [...design.levels];
      const restarts = new Map<number, number>();
      for (const override of findAll(num, 'w:lvlOverride')) {
        const depth = Number(override.attributes['w:ilvl']);
        const level = find(override, 'w:lvl');
        if (level) levels[depth] = readLevel(level);
        const start = valueAt(override, 'w:startOverride');
        if (start) restarts.set(depth, Number(start));
      }
      return [[num.attributes['w:numId'] ?? '', { levels, restarts, counts: design.counts }]];
    }),
  );
}

/** The number of the list's next paragraph at this depth. */
function countOn({ levels, counts, restarts }: List, level: Level, depth: number): string {
  const last = restarts.has(depth) ? undefined : counts[depth];
  counts[depth] = last === undefined ? (restarts.get(depth) ?? level.start) : last + 1;
  restarts.delete(depth);
  for (const deeper of counts.keys())
    if (deeper > depth && !levels[deeper]?.goesOn) counts[deeper] = undefined;
  return level.text.replace(/%(\d)/g, (_, place: string) => {
    const { start = 1, format = '' } = levels[Number(place) - 1] ?? {};
    // "Article II" has a "Section 2.01".
    const isPlain = level.isPlain && format !== 'decimalZero';
    return formatCount(counts[Number(place) - 1] ?? start, isPlain ? '' : format);
  });
}

/**
 * Tells what stands before each paragraph of a list, and each heading, when asked for one after the other. A document
 * stores no numbers: they are counted out anew each time, while people and cross-references name clauses by them.
 */
export function createNumbering(numbering: XmlElement | undefined, styles: WordStyles) {
  const lists = readLists(numbering);
  return (properties: XmlElement | undefined): ListMark | undefined => {
    const styleId = valueAt(properties, 'w:pStyle');
    const setting = (name: string) =>
      valueAt(properties, 'w:numPr', name) ??
      styles.find(styleId, (style) => valueAt(style, 'w:pPr', 'w:numPr', name));
    const list = lists.get(setting('w:numId') ?? '');
    if (!list) return undefined;
    const ownDepth = list.levels.findIndex((level) => styleId && level.styleId === styleId);
    const depth = Number(setting('w:ilvl') ?? Math.max(ownDepth, 0));
    const level = list.levels[depth];
    if (!level) return undefined;
    return level.format === 'bullet'
      ? { bullet: level.text, depth }
      : { number: countOn(list, level, depth), depth };
  };
}
