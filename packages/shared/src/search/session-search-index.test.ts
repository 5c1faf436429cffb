/*
 * Checks which sessions a query finds, in what order and with which snippet, and which text of a
 * conversation is there to be found. The search tests fill a fresh index, and call `readWords`
 * where near misses in long texts matter. Without it only the patterns run over the stored text
 * can match a conversation. The last test needs no index and compares the extracted text itself.
 */
import { homedir } from 'node:os';
import { join } from 'node:path';
import type { SessionEntry, UserEntry } from '@ostral/core/transcript/session-entry';
import { expect, test } from 'vitest';
import { assistantEntry, noticeEntry } from '../sessions/entries.fixture';
import { SessionSearchIndex } from './session-search-index';
import { conversationText, extractConversation } from './transcript-text';

const blank = { title: '', preview: '', content: '', cards: '', labels: '' };

/**
 * The word in `cat` has 120 characters on either side, more than a snippet shows, so both ends get
 * cut. `long` is among the default ids before any test adds it, because unknown ids are passed
 * over.
 */
function createIndex() {
  const index = new SessionSearchIndex();
  index.upsert({ ...blank, id: 'invoice', title: 'Invoice review' });
  index.upsert({ ...blank, id: 'cat', content: `${'a '.repeat(60)}Quarterly\n cat${' z'.repeat(60)}` });
  return { index, found: (query: string, ids = ['invoice', 'cat', 'long']) => index.search(query, ids) };
}

// Six letters allow one wrong one, so `invoce` is a near miss; three letters allow none. Shorter
// pieces such as `inv` match as parts of a word, and every part of a query has to be found.
test.each([
  ['invoce', ['invoice']],
  ['inv', ['invoice']],
  ['voice', ['invoice']],
  ['cst', []],
  ['v', ['invoice']],
  ['inv rev', ['invoice']],
  ['  ', []],
  ['quarterly report', []],
])('%j finds %j', (query, ids) => {
  expect(
    createIndex()
      .found(query)
      .map(({ sessionId }) => sessionId),
  ).toEqual(ids);
});

test('a text is found at once, misspelt when its words are read, and after a change of metadata', async () => {
  const { index, found } = createIndex();
  expect(found('quartrly')).toEqual([]);
  await index.readWords();
  expect(found('quartrly')).toMatchObject([{ sessionId: 'cat', matchField: 'content' }]);
  // No content is given, so the conversation's text and its words must survive the new title.
  index.upsert({ id: 'cat', title: 'Pets', preview: '', cards: '', labels: '' });
  expect(found('quarterly')).toMatchObject([
    {
      title: 'Pets',
      matchField: 'content',
      snippet: expect.stringMatching(/^\.\.\.a .*Quarterly cat.* z\.\.\.$/),
    },
  ]);
  index.removeSession('cat');
  expect(found('quarterly')).toEqual([]);
});

test('a long text is found from its first word to its last', async () => {
  const { index, found } = createIndex();
  // At about 300,000 characters this is read in several pieces. `zepelin` is no part of the text,
  // so it is found only if the words of the last piece were read too.
  const content = `Albatross ${'so and so '.repeat(30_000)} zeppelin`;
  index.upsert({ ...blank, id: 'long', content });
  await index.readWords();
  for (const query of ['albatros', 'zepelin']) expect(found(query)).toMatchObject([{ sessionId: 'long' }]);
});

test('sessions with the very words come first, in the order asked for', async () => {
  const { index } = createIndex();
  const texts = {
    wrong: 'his vojce',
    voices: 'voices',
    typo: 'vpice',
    early: 'A voice',
    late: `Her voice ${'and '.repeat(50)}`,
    not: 'voice',
  };
  for (const [id, content] of Object.entries(texts)) index.upsert({ ...blank, id, content });
  await index.readWords();
  const ids = ['typo', 'wrong', 'invoice', 'voices', 'late', 'early'];
  // First the whole word, then `voice` inside a longer word, then one wrong letter, each group in
  // the order of `ids`. The session `not` has the word but is not asked for.
  const order = ['late', 'early', 'invoice', 'voices', 'typo', 'wrong'];
  expect(index.search('voice', ids).map(({ sessionId }) => sessionId)).toEqual(order);
  expect(index.search('voice', ids, 1)).toMatchObject([{ sessionId: 'late' }]);
});

test('a figure or an address is found as it stands, not by its parts', async () => {
  const { index } = createIndex();
  // `party` holds 1, 250, 00 and € as separate words, so the index alone would report it for
  // 1.250,00 €. The early "Table 1." in `bill` would draw the snippet away from the amount if
  // single digits were looked for.
  const texts = {
    party: 'At 1:00, 250 people with 00 €. Anna wrote, and bo@example.com',
    other: 'Open: 1.251,00 €',
    bill: `Table 1. ${'and '.repeat(50)} Open: 1.250,00 €, says anna@example.com`,
    people: 'Haddad and her sister Anna',
  };
  for (const [id, content] of Object.entries(texts)) index.upsert({ ...blank, id, content });
  await index.readWords();
  const search = (query: string) => index.search(query, Object.keys(texts));
  for (const query of ['1.250,00 €', 'open 1.250,00'])
    expect(search(query)).toMatchObject([
      { sessionId: 'bill', snippet: expect.stringContaining('1.250,00') },
    ]);
  // `party` may follow as a looser hit, since it has all the words of the address, so only the
  // first result is checked.
  expect(search('anna@example.com')[0]).toMatchObject({ sessionId: 'bill' });
  expect(search('Haddad, Anna')).toMatchObject([{ sessionId: 'people' }]);
});

const said = (content: string): UserEntry => ({
  type: 'user',
  uuid: 'u',
  session_id: 's',
  parent_tool_use_id: null,
  message: { role: 'user', content },
});

test.each(['B\u00fcro', 'Bu\u0308ro', 'buro', 'buero'])(
  '%j is found however its umlaut is written',
  (word) => {
    const { index, found } = createIndex();
    // The words are never read here, so each spelling has to match through the pattern on the
    // text.
    for (const each of ['B\u00fcro', 'Bu\u0308ro'])
      index.upsert({ ...blank, id: each, content: conversationText([said(`${each}.pdf`)]) });
    expect(found(word, ['B\u00fcro', 'Bu\u0308ro'])).toHaveLength(2);
  },
);

test('conversation text has all that is shown, an extract the newest part of it', () => {
  const context = { ...said('context'), isSynthetic: true, shouldQuery: false };
  const entries = [said('oldest'), said('b'.repeat(6000)), context, noticeEntry('n'), said('new')];
  // The newest entry takes 3 of the 50 characters, which leaves 47 for the one before and nothing
  // for the oldest. The notice is left out of the extract but stays in the full text.
  expect(extractConversation(entries, 50)).toMatchObject([{ text: `${'b'.repeat(47)}…` }, { text: 'new' }]);
  expect(conversationText(entries)).toBe(`oldest\n${'b'.repeat(6000)}\nn\nnew`);

  const attachment = {
    id: 'a',
    type: 'office',
    name: 'Ledger.xlsx',
    mimeType: '',
    size: 1,
    storedPath: '',
    originalPath: join(homedir(), 'Berg Ltd', 'Ledger.xlsx'),
  } as const;
  const input = { filePath: join('reports', 'Closing.csv'), title: 'November' };
  const files: SessionEntry[] = [
    { ...said('Close it'), ostral: { attachments: [attachment] } },
    assistantEntry('w', [{ type: 'tool_use', id: 't', name: 'mcp__session__present_work_result', input }]),
  ];
  // The folder below the home directory can be searched for, but the home path itself is not in
  // the text.
  expect(conversationText(files)).toBe('Close it\nLedger.xlsx\nBerg Ltd\nClosing.csv\nNovember');

  const table = { columns: [{ key: 'due', type: 'currency' }], rows: [{ due: 12500.5 }] };
  const shown = assistantEntry('d', `Due:\n\n\`\`\`datatable\n${JSON.stringify(table)}\n\`\`\``);
  expect(conversationText([shown])).toMatch(/^Due:\n\n.*\$12,500\.50$/s);

  const asked = { questions: [{ question: 'Which price?', options: [{ label: '49' }, { label: '54' }] }] };
  const answered: SessionEntry[] = [
    assistantEntry('c', [{ type: 'tool_use', id: 'q', name: 'AskUserQuestion', input: asked }]),
    {
      ...said(''),
      message: {
        role: 'user',
        content: [
          { type: 'tool_result', tool_use_id: 'q', content: 'Answers: "Which price?"="52.50 from May".' },
        ],
      },
    },
  ];
  // The options offered are left out, and the answer counts as the user gave it.
  expect(conversationText(answered)).toBe('Which price?\n52.50 from May');
});
