type Numerals = [digits: string, value: number][];

const ROMAN: Numerals = Object.entries({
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
const HEBREW: Numerals = [
  ...Array.from('תשרק', (sign, at): Numerals[number] => [sign, 400 - 100 * at]),
  ...Array.from('צפעסנמלכ', (sign, at): Numerals[number] => [sign, 90 - 10 * at]),
  ...Array.from('יטחזוהדגבא', (sign, at): Numerals[number] => [sign, 10 - at]),
];

/** The numerals are added up, the largest first. */
const sumOf = (numerals: Numerals) => (count: number) => {
  let rest = count;
  return numerals
    .map(([digits, value]) => {
      const times = Math.floor(rest / value);
      rest %= value;
      return digits.repeat(times);
    })
    .join('');
};

/** Fifteen and sixteen as ten and five or six would spell a name of God. */
const toHebrew = (count: number) => sumOf(HEBREW)(count).replace('יה', 'טו').replace('יו', 'טז');

/** After "z" comes "aa", then "bb". */
const lettersOf = (alphabet: string) => (count: number) =>
  alphabet.charAt((count - 1) % alphabet.length).repeat(Math.ceil(count / alphabet.length));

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
  Letter: lettersOf('abcdefghijklmnopqrstuvwxyz'),
  Roman: sumOf(ROMAN),
  russian: lettersOf('абвгдежзиклмнопрстуфхцчшщыэюя'),
  hebrew1: toHebrew,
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

/** A format can also be the begin of the row that it makes: "001, 002, 003, ...". */
export function formatCount(count: number, format: string): string {
  const [first] = /^0+1(?=,)/.exec(format) ?? [];
  if (first) return String(count).padStart(first.length, '0');
  const [, name = ''] =
    /^(?:lower|upper)?(.+?)(?:Lower|Upper|FullWidth|Chinese|Thousand)?$/.exec(format) ?? [];
  const text = (count > 0 || name === 'none' ? COUNTERS[name]?.(count) : undefined) ?? String(count);
  return /upper/i.test(format) ? text.toUpperCase() : text;
}
