import type { UserEntry } from '@ostral/core/transcript/session-entry';
import { expect, test } from 'vitest';
import { SessionSearchIndex } from './session-search-index';
import { extractConversationText } from './transcript-text';

const blank = { title: '', preview: '', content: '', labels: '' };

function createIndex() {
  const index = new SessionSearchIndex();
  index.upsert({ ...blank, id: 'invoice', title: 'Invoice review' });
  index.upsert({ ...blank, id: 'cat', content: `${'a '.repeat(60)}Quarterly\n cat${' z'.repeat(60)}` });
  return index;
}

test.each([
  ['invoce', ['invoice']],
  ['inv', ['invoice']],
  ['voice', ['invoice']],
  ['cst', []],
  ['v', []],
  ['  ', []],
  ['quarterly report', []],
])('%j finds %j', (query, ids) => {
  expect(
    createIndex()
      .search(query)
      .map(({ sessionId }) => sessionId),
  ).toEqual(ids);
});

test('a change of metadata keeps the content searchable until the session is removed', async () => {
  const index = createIndex();
  index.updateMetadata('cat', { title: 'Pets', preview: '', labels: '' });
  await index.vacuum();
  expect(index.search('quarterly')).toMatchObject([
    {
      title: 'Pets',
      matchField: 'content',
      snippet: expect.stringMatching(/^\.\.\.a .*Quarterly cat.* z\.\.\.$/),
    },
  ]);
  index.removeSession('cat');
  expect(index.search('quarterly')).toEqual([]);
});

test('sessions that the caller refuses take no places', () => {
  const index = createIndex();
  index.upsert({ ...blank, id: 'mine', preview: 'About an old invoice' });
  expect(index.search('invoice', 1, (id) => id === 'mine')).toMatchObject([{ sessionId: 'mine' }]);
});

test('conversation text keeps the newest 5000 characters and no hidden context', () => {
  const said = (content: string): UserEntry => ({
    type: 'user',
    uuid: 'u',
    session_id: 's',
    parent_tool_use_id: null,
    message: { role: 'user', content },
  });
  const context = { ...said('context'), isSynthetic: true, shouldQuery: false };
  expect(extractConversationText([said('oldest'), said('b'.repeat(6000)), context, said('new')])).toBe(
    `${'b'.repeat(4997)}\nnew`,
  );
});
