/** A text about several people or things, in which all lines are alike. */
interface Kind {
  /** Each stands in the lines of its own alone. */
  names: string[];
  /** What is said of one. Many say the same. */
  says: string[];
  /**
   * `index` is the entry's present place, so a moved entry can get another number.
   */
  write: (name: string, says: string, index: number) => string;
  head?: string;
  gap?: string;
  foot?: string;
}

/**
 * No name may contain another, since `read` takes the first one that it finds in a line. The two
 * Bergs are fine, as their full names differ.
 */
const PUPILS =
  'Mia Okafor,Noah Brandt,Lena Berg,Emil Petrov,Aisha Rahman,Jonas Berg,Clara Duval,Zoë Neu'.split(',');
const REMARKS = [
  'works with care, and reads well.',
  'works with great care, and reads aloud with joy.',
  'reads well, and should practise spelling.',
  'works with care, and should practise spelling.',
  'is often late, and reads aloud with joy.',
];
/**
 * Both versions of a paragraph contain their key, as that word is the only sign by which `read`
 * can tell whose paragraph it is.
 */
const PARAGRAPHS: Record<string, string[]> = {
  roof: [
    'We can begin with the roof in May, as soon as the frost is gone.',
    'The roof comes first: if you agree, we begin in the second week of May.',
  ],
  invoice: [
    'Thank you for your call about the invoice. It is for the first two weeks alone.',
    'The invoice is for the first two weeks alone, as we had agreed.',
  ],
  Friday: [
    'I will be with you on Friday at nine, and bring the samples.',
    'On Friday I can be with you at ten, and will bring the samples of the tiles.',
  ],
  garage: [
    'Please let me know if the garage will be open, so that we can leave the ladders there.',
    'We would like to leave the ladders in the garage. Will it be open?',
  ],
  photos: [
    'You will find the photos in the folder that we share.',
    'The photos are in the folder that we share.',
  ],
};
const TASKS: Record<string, string> = {
  '3b': 'return the library books',
  '4a': 'learn the poem',
  '10c': 'hand in the essay',
  '7d': 'ask at home about the trip',
  '9e': 'read the second chapter',
};

export const KINDS = {
  remarks: { names: PUPILS, says: REMARKS, write: (name, says) => `- ${name}: ${says}` },
  'remarks not all written yet': {
    names: PUPILS,
    says: ['', '', ' reads well.', ' is often late.'],
    // The blank before a remark belongs to `says`, so that a remark not yet written ends right at
    // its colon.
    write: (name, says) => `- ${name}:${says}`,
  },
  'remarks below names': {
    names: PUPILS,
    says: REMARKS,
    // The line below the heading has the first name alone. That is no full name, so `read` adds
    // the line to the entry above it.
    write: (name, says) => `## ${name}\n\n${name.split(' ')[0]} ${says}`,
    gap: '\n\n',
  },
  'a table of marks': {
    names: PUPILS,
    says: ['1 | 2 | 2', '2 | 3 | 1', '3 | 3 | 2', '2 | 2 | 2', '4 | 3 | 5', '2 |  | '],
    write: (name, says) => `| ${name} | ${says} |`,
    head: '| Pupil | Test 1 | Test 2 | Oral |\n| --- | --- | --- | --- |\n',
  },
  'a table of prices': {
    names: [
      'Red paint, 5 l',
      'White paint, 5 l',
      'White paint, 10 l',
      'Brush',
      'Tape',
      'Filler',
      'Sandpaper',
    ],
    says: ['12.40 | 2', '12.40 | 1', '3.20 | 2', '4.10 | 12', '31.00 | 1'],
    write: (name, says) => `| ${name} | ${says} |`,
    head: '| What | Price | Number |\n| --- | --- | --- |\n',
    foot: '\n\nAll prices without tax.',
  },
  'terms of a contract': {
    names: ['Rent', 'Deposit', 'Repairs', 'Pets', 'Keys', 'Notice', 'Garden'],
    says: [
      'The tenant pays it to the landlord by the third day of each month.',
      'The tenant tells the landlord of it in writing, three months before.',
      'The landlord bears the costs, unless the tenant has caused them.',
      'The landlord may ask for it in writing, by the third day of each month.',
    ],
    // The number follows the place: moving one term renumbers others, which is why `read` strips
    // it before texts are compared.
    write: (name, says, index) => `${index + 1}. ${name}. ${says}`,
  },
  'several scripts': {
    names: ['李娜', '王伟', 'محمد', 'فاطمة', 'Ελένη', 'प्रिया', '佐藤'],
    says: [
      '工作认真，朗读很好。',
      '朗读很好，需要练习拼写。',
      'يعمل بعناية ويقرأ جيدا.',
      'يقرأ جيدا.',
      'Διαβάζει καλά και με χαρά.',
    ],
    write: (name, says) => `- ${name}: ${says}`,
  },
  'a prompt with the same lines below several headings': {
    names: Object.keys(TASKS),
    says: [
      '\n- bring the sports kit\n- no school on Monday',
      '\n- bring the sports kit',
      '\n- no school on Monday',
    ],
    // The shared lines hold no class name, so they count towards the class whose heading stands
    // above them.
    write: (name, says) => `${name}:\n- ${TASKS[name]}${says}`,
    head: 'Remind me of what to tell the classes.\n',
  },
  'a letter': {
    names: Object.keys(PARAGRAPHS),
    says: ['0', '1'],
    // Here `says` is not text but the index of a version: "1" picks the second paragraph under
    // that name.
    write: (name, says) => PARAGRAPHS[name]?.[Number(says)] ?? '',
    head: 'Dear Ms Berg,\n\n',
    gap: '\n\n',
    foot: '\n\nKind regards\nAda',
  },
} satisfies Record<string, Kind>;

interface Entry {
  name: string;
  says: string;
  typed?: string;
}

/**
 * Neither text occurs in any kind, so finding one in a result proves that it came from the user.
 */
const TYPED = [' (ill for weeks)', ' (ask Dr Lund)'];

/**
 * What the agent has changed, added, deleted, moved or sorted while the user typed behind one or two entries, or only had the
 * caret there. `faultsOf` says what of it is not as each of them has left it, or stands in another's entry.
 */
export function playRound(kind: Kind, seed: number) {
  // Chance comes from the seed alone, so a failed round can be played again. Each call moves the
  // state on: one more call, or another order, changes what follows for the same seed. With seed 1
  // the state goes from 7932 to 382885572, about 0.178 of the range, so the first call with a
  // count of 5 gives 0.
  let state = seed * 7919 + 13;
  const chance = (count: number): number => {
    state = (state * 48271) % 2147483647;
    return Math.floor((state / 2147483647) * count);
  };
  const pick = (values: string[]) => values[chance(values.length)] ?? '';
  const { names, head = '', gap = '\n', foot = '' } = kind;
  // Typed words go to the end of an entry, but in a table before the closing bar, so that the row
  // stays a row: `| Tape | 3.20 | 2 (ill for weeks) |`.
  const write = (entries: Entry[]) =>
    entries.map(({ name, says, typed = '' }, index) =>
      kind.write(name, says, index).replace(/(?: \|)?$/, (end) => typed + end),
    );
  const join = (entries: Entry[]) => head + write(entries).join(gap) + foot;

  // Takes at least three names and leaves at least one over, which the agent can add later: of
  // eight pupils, three to seven.
  const old = names
    .slice(0, 3 + chance(names.length - 3))
    .map((name): Entry => ({ name, says: pick(kind.says) }));
  const mine = chance(old.length);
  // Copies, as here and in `now` the entries are changed in place, and the old text must stay as
  // it was.
  const own = old.map((entry) => ({ ...entry }));
  // Types none, one or two texts. The first goes where the caret is, the second into an entry
  // drawn by chance; if that is the same entry, `??=` keeps the first text.
  for (const [index, typed] of TYPED.slice(0, chance(3)).entries()) {
    const entry = own[index ? chance(old.length) : mine];
    if (entry) entry.typed ??= typed;
  }
  let now = old.map((entry) => ({ ...entry }));
  for (let steps = 1 + chance(3); steps > 0; steps--) {
    // Of eight draws, 0 to 3 rewrite, 4 moves, 5 sorts by name, 6 deletes and 7 adds. With only
    // two entries left, 6 adds instead, so the list never runs empty.
    const how = chance(8);
    const place = chance(now.length);
    // Drawn only from names that the old text lacks, so a deleted entry does not come back as a
    // new one.
    const added = names[old.length + chance(names.length - old.length)] ?? '';
    // Each entry has a chance of one in three to be drawn anew, and may then get the same words
    // again.
    if (how < 4) for (const entry of now) entry.says = chance(3) ? entry.says : pick(kind.says);
    else if (how === 4) now.splice(place, 0, ...now.splice(chance(now.length), 1));
    else if (how === 5) now = now.toSorted((one, other) => (one.name < other.name ? -1 : 1));
    else if (how === 6 && now.length > 2) now.splice(place, 1);
    else if (!now.some(({ name }) => name === added))
      now.splice(place, 0, { name: added, says: pick(kind.says) });
  }
  const [before, typed, revised] = [old, own, now].map(join) as [string, string, string];
  // An offset in the user's text: the end of the entry at `mine`, behind any typed words and, in a
  // table, before the closing bar.
  const caret =
    head.length +
    write(own)
      .slice(0, mine + 1)
      .join(gap)
      .replace(/ \|$/, '').length;

  /** What stands in each entry, without the numbers of paragraphs. */
  function read(text: string): { name?: string; text: string }[] {
    const found: { name?: string; text: string }[] = [];
    for (const line of text.slice(head.length).replace(foot, '').split('\n')) {
      const name = names.find((each) => line.includes(each));
      const last = found.at(-1);
      // A line without a name, or with the name of the entry above, continues that entry; another
      // name opens a new one. An entry torn in two by a foreign line is therefore found twice.
      if (last && (!name || name === last.name || last.name?.startsWith(name))) last.text += `\n${line}`;
      else found.push({ name, text: line.replace(/^\d+\. /, '') });
    }
    return found.map((entry) => ({ ...entry, text: entry.text.trim() }));
  }

  // `findPlace` must turn an offset in the user's text into one in `result`.
  function faultsOf(result: string, findPlace: (offset: number) => number): string[] {
    const faults = new Set<string>();
    const [entries, theirs] = [read(result), read(revised)];
    for (const name of names) {
      const here = entries.filter((entry) => entry.name === name);
      // An entry with typed words is tested only for keeping them, once and in its place. One
      // without must equal the agent's version, and if the agent deleted it, both sides are
      // undefined and agree.
      const words = own.find((entry) => entry.name === name)?.typed;
      const revision = theirs.find((entry) => entry.name === name);
      if (here.length > 1) faults.add('stands twice');
      if (words && !result.includes(words)) faults.add('typed words are lost');
      else if (words && !here.some(({ text }) => text.includes(words)))
        faults.add('typed words stand elsewhere');
      else if (!words && here[0]?.text !== revision?.text) faults.add('a revision is lost');
    }
    const name = own[mine]?.name;
    // The caret is judged only if its entry is still there. The result is read up to the caret's
    // new place, and the last entry in that part must be the one it stood in.
    if (
      entries.some((entry) => entry.name === name) &&
      read(result.slice(0, findPlace(caret))).at(-1)?.name !== name
    )
      faults.add('the caret is elsewhere');
    return [...faults];
  }
  return { before, typed, revised, caret, faultsOf };
}
