/*
 * Checks how a text that the user has typed in and one that the agent has revised, both starting
 * from the same text, are merged into one. The tables give fixed texts and the exact result: first
 * single words and sums, then whole lines that are moved, deleted or added, then headings,
 * paragraphs and table cells. Where both have changed the same words, the typed ones are expected
 * to stand. The last test makes up its own changes and checks rules instead of exact texts, as
 * well as where the caret ends up.
 */
import { expect, test } from 'vitest';
import { matchPlaces } from '../ui/match-places';
import { retypeLine, retypeText } from './retype-text';

/**
 * The first table merges each typed text with this pair, in which the agent has changed the
 * greeting, the sum and the signature.
 */
const BEFORE = 'Hi Bo,\n\nfor 400 euros.\n\nAda';
const REVISED = 'Dear Bo,\n\nfor 500 euros.\n\nYours, Ada';

// Each row has the typed text and the expected one. In the third, 400 became 450 for the user and
// 500 for the agent: that line stays as typed, while the greeting and signature still take the
// revision. Text typed over as a whole, or emptied, stays so.
test.each([
  ['Hi Bo,\n\nfor 400 euros a day.\n\nAda', 'Dear Bo,\n\nfor 500 euros a day.\n\nYours, Ada'],
  // Neither 5450 nor 50045.
  ['Hi Bo,\n\nfor 450 euros.\n\nAda', 'Dear Bo,\n\nfor 450 euros.\n\nYours, Ada'],
  ['Hello Bo,\n\nfor 400 euros.\n\nAda', 'Hello Bo,\n\nfor 500 euros.\n\nYours, Ada'],
  // Two corrections, with a revised sum in between.
  ['Hi Bob,\n\nfor 400 euros.\n\nAda L.', 'Dear Bob,\n\nfor 500 euros.\n\nYours, Ada L.'],
  [`${BEFORE}!`, `${REVISED}!`],
  [BEFORE, REVISED],
  ['Mine', 'Mine'],
  ['', ''],
])('%j is typed into the revised text', (typed, both) => {
  expect(retypeText(BEFORE, typed, REVISED)).toBe(both);
});

// Each row has the text before, the typed, the revised and the expected one. Merged by single
// characters, 3.50 typed to 4.50 and revised to 3.75 could give 4.75, which neither side wrote. In
// the table with the blanks, the row of Cy clashes in one cell, so the whole row stands as typed,
// without the agent's padding.
test.each([
  ['For 3.50 euros', 'For 4.50 euros', 'For 3.75 euros', 'For 4.50 euros'],
  ['In the house', 'In the barn', 'In the old house', 'In the old barn'],
  [
    'You get the draft on Friday.\n\nAda',
    'You get the finished draft on Friday.\n\nAda',
    'Friday is when I send it.\n\nYours, Ada',
    'You get the finished draft on Friday.\n\nYours, Ada',
  ],
  [
    'Write the report',
    'Write the report, and sign',
    'Write the short report\nSend it',
    'Write the short report, and sign\nSend it',
  ],
  ['Price: \nAda', 'Price: 400\nAda', 'Price: 500\nAda', 'Price: 400\nAda'],
  [
    'Send the list at 9\nSend the sum at 10',
    'Send the list at 8\nSend the sum at 10',
    'Send the list at 7\nSend the sum at 11',
    'Send the list at 8\nSend the sum at 11',
  ],
  // A table whose columns the agent has filled up with blanks.
  [
    '| Bo | 14 |\n| Cy | 15 |\n\nAda',
    '| Bo | 14 |\n| Cy | 19 |\n\nAda',
    '| Bo   | 14   |\n| Cy   | 16   |\n| Di   | 17   |\n\nAda',
    '| Bo   | 14   |\n| Cy | 19 |\n| Di   | 17   |\n\nAda',
  ],
  // The agent has deleted the line that the user typed in, or both have deleted one.
  [
    '- Milk\n- Eggs\n- Tea',
    '- Milk\n- Eggs, 12\n- Tea',
    '- Milk\n- Tea\n- Salt',
    '- Milk\n- Eggs, 12\n- Tea\n- Salt',
  ],
  ['| Bo | 14 |\n| Cy | 15 |', '| Cy | 15 |', '| Cy | 15 |\n| Di | 17 |', '| Cy | 15 |\n| Di | 17 |'],
  ['Hi Bo\nAda\n', 'Hi Bo\nAda L.\n', 'Dear Bo\nAda\n', 'Dear Bo\nAda L.\n'],
  // Lines that read the same.
  ['- Tea\n- Tea\nAda', '- Tea, green\n- Tea\nAda', '- Tea\n- Tea\nAda L.', '- Tea, green\n- Tea\nAda L.'],
  ['Mon:\n- Tea\nTue:', 'Mon:\n- Tea\nTue:\n- Tea', 'Monday:\n- Tea\nTue:', 'Monday:\n- Tea\nTue:\n- Tea'],
  // The next word comes behind the blank.
  ['Hi Bo.', 'Hi Bo. ', 'Hi Bo.\n\nYours, Ada', 'Hi Bo. \n\nYours, Ada'],
])(
  '%j, typed to %j and revised to %j, has no sum or word that nobody wrote',
  (before, typed, revised, both) => {
    expect(retypeText(before, typed, revised)).toBe(both);
  },
);

// Without a bar the line counts as a single cell, and a clash in it gives back the typed line
// whole, not a mixture of words.
test('a subject that both have written anew is the typed one', () => {
  expect(retypeLine('Offer', 'Quote for May', 'Price list')).toBe('Quote for May');
});

const RATES = ['German > English: 0.14', 'Dutch > English: 0.12', 'Hebrew > English: 0.18'];
const [GERMAN, DUTCH, HEBREW] = RATES;

// The agent has swapped the first two lines here. What is added follows the line it was typed
// below: "Per word" goes under the German rate, wherever that now stands.
test.each([
  ['corrected', ['German > English: 0.15', DUTCH, HEBREW], [DUTCH, 'German > English: 0.15', HEBREW]],
  ['deleted', [GERMAN, HEBREW], [GERMAN, HEBREW]],
  ['added', [GERMAN, 'Per word', DUTCH, HEBREW], [DUTCH, GERMAN, 'Per word', HEBREW]],
])('a line that was %s is so also where the lines are in another order', (_how, typed, both) => {
  expect(retypeText(RATES.join('\n'), typed.join('\n'), [DUTCH, GERMAN, HEBREW].join('\n'))).toBe(
    both.join('\n'),
  );
});

// The typed order becomes the base of the merge once it differs from the one before. The Czech
// rate then goes below the Dutch one, its neighbour in the revised text.
test('lines that the user has put into another order stay in it, with what the agent has corrected and added', () => {
  const revised = [GERMAN, 'Dutch > English: 0.13', 'Czech > English: 0.11', HEBREW].join('\n');
  expect(retypeText(RATES.join('\n'), [HEBREW, GERMAN, DUTCH].join('\n'), revised)).toBe(
    [HEBREW, GERMAN, 'Dutch > English: 0.13', 'Czech > English: 0.11'].join('\n'),
  );
});

test('a line that both have added stands once in one place, and in each of two', () => {
  // Both arguments have to end in a line break, or the heading after them would join their line.
  const classes = (third: string, fourth: string) => `3b:\n- a kit\n${third}4a:\n- a book\n${fourth}`.trim();
  const line = '- no school\n';
  expect(retypeText(classes('', ''), classes(line, ''), classes(line, ''))).toBe(classes(line, ''));
  // The same line under two headings is two additions, so neither may be taken for the other.
  expect(retypeText(classes('', ''), classes(line, ''), classes('', line))).toBe(classes(line, line));
});

// The first column only completes the test's name; before, typed, revised and expected text
// follow. When the agent deletes a heading under which the user has changed a line, the heading
// comes back with that line. When it deletes one of three empty rows and the user fills another,
// one empty row is left.
test.each([
  [
    'the line above is done',
    'To do:\n- Paint\n- Rent\nDone:\n- Keys',
    'To do:\n- Paint\n- Call Ida\n- Rent\nDone:\n- Keys',
    'To do:\n- Rent\nDone:\n- Keys\n- Paint',
    'To do:\n- Call Ida\n- Rent\nDone:\n- Keys\n- Paint',
  ],
  [
    'its task is done',
    'To do:\n- [ ] Paint\n- [ ] Rent\nDone:\n- [x] Keys',
    'To do:\n- [ ] Paint, green\n- [ ] Rent\nDone:\n- [x] Keys',
    'To do:\n- [ ] Rent\nDone:\n- [x] Keys\n- [x] Paint',
    'To do:\n- [ ] Rent\nDone:\n- [x] Keys\n- [x] Paint, green',
  ],
  [
    'the heading is gone',
    '3b:\n- a kit\n4a:\n- a book\n10c:\n- an essay',
    '3b:\n- a kit\n4a:\n- a book, and a pen\n10c:\n- an essay',
    '3b:\n- a kit\n10c:\n- an essay',
    '3b:\n- a kit\n4a:\n- a book, and a pen\n10c:\n- an essay',
  ],
  [
    'a day with the same headings is gone',
    'Mon:\n3b:\n- a kit\n4a:\n- a kit\nTue:\n3b:\n- a kit\n4a:\n- a kit',
    'Mon:\n3b:\n- a kit\n4a:\n- a kit\nTue:\n3b:\n- a kit, blue\n4a:\n- a kit',
    'Tue:\n3b:\n- a kit\n4a:\n- a kit',
    'Tue:\n3b:\n- a kit, blue\n4a:\n- a kit',
  ],
  [
    'the day above with the same headings is renamed, and another one added',
    '# Mon\nNoon:\n- walk\n# Tue\nNoon:\n- walk',
    '# Mon\nNoon:\n- walk\n# Tue\nNoon:\n- walk far',
    '# Monday\nNoon:\n- walk\n# Tue\nNoon:\n- walk\n# Wed\nNoon:\n- walk',
    '# Monday\nNoon:\n- walk\n# Tue\nNoon:\n- walk far\n# Wed\nNoon:\n- walk',
  ],
  [
    'an empty row of its table is deleted',
    '| Who | Age |\n|  |  |\n|  |  |\n|  |  |\n\nAda',
    '| Who | Age |\n| Bo | 14 |\n|  |  |\n|  |  |\n\nAda',
    '| Who | Age |\n|  |  |\n|  |  |\n\nAda',
    '| Who | Age |\n| Bo | 14 |\n|  |  |\n\nAda',
  ],
])('what the user types stays where it belongs when %s', (_when, before, typed, revised, both) => {
  expect(retypeText(before, typed, revised)).toBe(both);
});

const SHORT = 'For 400 euros we begin in May. Does that suit you?';

// In the first case the agent's paragraph has lost the sentence that the user corrected, so the
// typed paragraph comes back whole above it. In the second, the new paragraph follows the one that
// took in its neighbour.
test.each([
  ['four days.', 'five days.', ['We begin in May. It takes five days.', SHORT]],
  ['400 euros.', '400 euros.\n\nBring a ladder.', [SHORT, 'Bring a ladder.']],
])('a mail that the agent makes one paragraph of has that, and what the user types', (words, typed, both) => {
  const mail = (...paragraphs: string[]) => ['Hi Bo,', ...paragraphs, 'Ada'].join('\n\n');
  const before = mail('We begin in May. It takes four days.', 'The price is 400 euros.', 'Does it suit you?');
  expect(retypeText(before, before.replace(words, typed), mail(SHORT))).toBe(mail(...both));
});

// All three rows split into five cells, so each cell is merged with the one in its own column. The
// agent's new 1 thus can't be mistaken for the 1 that the user made 1-.
test('a mark stays in its column when the agent fills the one beside it', () => {
  expect(retypeText('| Ben | 2 |  | 1 |', '| Ben | 2 |  | 1- |', '| Ben | 2 | 1 | 1 |')).toBe(
    '| Ben | 2 | 1 | 1- |',
  );
});

test('a line that both have changed stands once, as it was typed, where the agent has put it', () => {
  // Appending a 5 turns 0.14 into 0.145, against the agent's 0.16 for the same line.
  const typed = [`${GERMAN}5`, DUTCH, HEBREW].join('\n');
  expect(retypeText(RATES.join('\n'), typed, [HEBREW, DUTCH, 'German > English: 0.16'].join('\n'))).toBe(
    [HEBREW, DUTCH, `${GERMAN}5`].join('\n'),
  );
});

test('whatever both change, nothing of either is lost, no line stands twice, and the user goes on where they were', () => {
  // A fixed seed gives the same 500 rounds on each run, so a failure can be repeated. The products
  // stay below 2^53 and are therefore exact.
  let seed = 1;
  const pick = (count: number) => {
    seed = (seed * 48271) % 2147483647;
    return seed % count;
  };
  for (let round = 0; round < 500; round++) {
    const before = ['A', 'B', 'C', 'D', 'E'].map((name) => [
      name,
      ...[1, 2, 3, 4].map((word) => name + word),
    ]);
    // Index 0 is left alone, since the name there identifies the line later. The word goes in at 1
    // to 5, in place of the word there or before it; at 5 it is appended. Both calls copy, so the
    // lines passed in stay as they were.
    const change = (lines: string[][], line: number, word: string) =>
      lines.with(line, (lines[line] ?? []).toSpliced(1 + pick(5), pick(2), word));
    const mine = pick(5);
    const typed = change(before, mine, 'typed');
    // Adding 1 to 4 modulo 5 never gives the user's own line again: from 3 it reaches 4, 0, 1 or
    // 2.
    const revised = change(change(before, mine, 'other'), (mine + 1 + pick(4)) % 5, 'revised');
    // Moves one line: the inner call takes it out, which leaves four, and the outer one puts it
    // back at 0 to 4.
    revised.splice(pick(5), 0, ...revised.splice(pick(5), 1));
    revised.splice(pick(6), 0, ['F', 'added']);
    const texts = [before, typed, revised].map((lines) => lines.map((line) => line.join(' ')).join('\n\n'));
    const [first = '', second = '', third = ''] = texts;
    const result = retypeText(first, second, third);
    const lines = result.split('\n\n');
    const names = lines.map((line) => line[0]);
    // The names must come in the agent's order, none missing or doubled. The word "other" isn't
    // asked for, as it may give way to the typed one in the same line. The three texts are shown
    // if this fails.
    expect([names, lines.join(' ')], texts.join('\n---\n')).toEqual([
      revised.map(([name]) => name),
      expect.stringMatching(/^(?=.*typed)(?=.*revised)(?=.*added)/),
    ]);
    expect(lines.find((line) => line.includes('typed'))?.[0]).toBe(before[mine]?.[0]);
    // Five is the length of "typed": a caret right behind that word must still be right behind it
    // after the merge.
    const caret = matchPlaces(second, result)(second.indexOf('typed') + 5);
    expect(result.slice(0, caret)).toMatch(/typed$/);
  }
});
