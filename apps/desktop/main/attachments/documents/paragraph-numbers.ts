import { withSigns } from './symbol-fonts';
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

/** "四十二" */
function toIdeographs(count: number): string | undefined {
  const [tens, ones] = [Math.floor(count / 10), count % 10];
  const digit = (value: number) => '一二三四五六七八九'.charAt(value - 1);
  if (tens > 9) return undefined;
  return (tens > 1 ? digit(tens) : '') + (tens > 0 ? '十' : '') + digit(ones);
}

const oneOf = (signs: Iterable<string>) => (count: number) => [...signs][count - 1];

/** How a level counts. Where this does not reach, and for all others, figures stand. */
const COUNTERS: Record<string, (count: number) => string | undefined> = {
  none: () => '',
  decimalZero: (count) => String(count).padStart(2, '0'),
  Letter: toLetters,
  Roman: toRoman,
  russian: oneOf('абвгдежзиклмнопрстуфхцчшщыэюя'),
  hebrew1: oneOf('א ב ג ד ה ו ז ח ט י יא יב יג יד טו טז יז יח יט כ'.split(' ')),
  hebrew2: oneOf('אבגדהוזחטיכלמנסעפצקרשת'),
  arabicAlpha: oneOf('أبتثجحخدذرزسشصضطظعغفقكلمنهوي'),
  arabicAbjad: oneOf('ابجدهوزحطيكلمنسعفصقرشتثخذضظغ'),
  thaiLetters: oneOf('กขคงจฉชซฌญฎฏฐฑฒณดตถทธนบปผฝพฟภมยรลวศษสหฬอฮ'),
  ganada: oneOf('가나다라마바사아자차카타파하'),
  aiueo: oneOf('アイウエオカキクケコサシスセソタチツテト'),
  iroha: oneOf('イロハニホヘトチリヌルヲワカヨタレソツネ'),
  decimalEnclosedCircle: oneOf('①②③④⑤⑥⑦⑧⑨⑩⑪⑫⑬⑭⑮⑯⑰⑱⑲⑳'),
  ideographTraditional: oneOf('甲乙丙丁戊己庚辛壬癸'),
  chineseCounting: toIdeographs,
  taiwaneseCounting: toIdeographs,
  japaneseCounting: toIdeographs,
};

export function formatCount(count: number, format: string): string {
  const [, name = ''] =
    /^(?:lower|upper)?(.+?)(?:Lower|Upper|FullWidth|Chinese|Thousand)?$/.exec(format) ?? [];
  const text = (count > 0 || name === 'none' ? COUNTERS[name]?.(count) : undefined) ?? String(count);
  return /upper/i.test(format) ? text.toUpperCase() : text;
}

function readLevel(level: XmlElement): Level {
  return {
    start: Number(valueAt(level, 'w:start') ?? 1),
    format: valueAt(level, 'w:numFmt') ?? '',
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
    return formatCount(counts[Number(place) - 1] ?? start, level.isPlain ? '' : format);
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
