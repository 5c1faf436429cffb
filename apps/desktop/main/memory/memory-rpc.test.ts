/*
 * Runs the memory handlers against real files, to pin down what they may change in a memory and in
 * the index that links to it. A case writes its files through setUp, calls the handlers by name,
 * and then checks the answer, the text on disk, or both. The handlers are created once and shared,
 * because they look up the memory directory at each call. That is also why setUp has to run before
 * the first call of a case.
 */
import { existsSync, mkdirSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { setUpWorkspace, writeFiles } from '@ostral/shared/workspaces/workspace.fixture';
import { expect, test } from 'vitest';
import { createMemoryRpcs } from './memory-rpc';

const rpcs = createMemoryRpcs();

function setUp(files: Record<string, string>) {
  const dir = join(setUpWorkspace().configDir, 'memory');
  mkdirSync(dir, { recursive: true });
  writeFiles(dir, files);
  return { dir, read: (name: string) => readFileSync(join(dir, name), 'utf8') };
}

// The name of a.md is empty in its own file, so it comes from the index. Two index lines link to
// that file: the first gives the label, with its escaped brackets turned back into plain ones, and
// "this" in the second is ignored. The empty name of iphone.md has no index line to fall back on,
// which leaves the file name.
test('lists the index first, and a memory by its name there, else in its file, else by its file name', async () => {
  setUp({
    'MEMORY.md': '- [旅行の好み \\[1\\]](./a.md) — trips\n- See [this](a.md)',
    'a.md': '---\nname: ""\n---\n',
    'b.md': '---\nname: "Plan: Q3"\nicon: star\n---\n',
    'heartbeat-w1.md': '',
    'iphone.md': '---\nname: ""\n---\n',
    'log.jsonl': '',
    '.seeded-defaults': '',
  });
  // Arrays are matched by position and length, so this also checks the order, and that
  // .seeded-defaults, the seventh file, is not listed.
  expect(await rpcs['memory.list']({})).toMatchObject({
    data: {
      files: [
        { name: 'MEMORY' },
        { name: '旅行の好み [1]' },
        { name: 'Plan: Q3', icon: 'star' },
        { name: expect.stringMatching(/^Heartbeat notes/) },
        { name: 'iphone' },
        { name: 'log' },
      ],
    },
  });
});

test.each(['utf8', 'utf16le'] as const)(
  'text and fields are edited without disturbing each other: %s',
  async (encoding) => {
    const { dir, read } = setUp({});
    const path = join(dir, 'a.md');
    // Combines a byte order mark, Windows line ends, a value with a colon in it and an accented
    // letter, each of which a careless rewrite would damage.
    const text = '\uFEFF---\r\ndescription: Note: odd\r\nicon: star\r\n---\r\n\r\nCittà';
    writeFileSync(path, text, encoding);
    expect(await rpcs['memory.read']({ path })).toEqual({ ok: true, data: { content: 'Città' } });
    await rpcs['memory.write']({ path, content: 'New' });
    await rpcs['memory.setName']({ path, name: ' To:\ndo ' });
    await rpcs['memory.setIcon']({ path, icon: null });
    // The file is read back as UTF-8 in both cases, so an edit also converts UTF-16, and the mark
    // at the start is gone. The new name has lost its outer spaces, its line break has become a
    // space, and it is quoted because of its colon. The untouched description keeps its exact
    // spelling.
    expect(read('a.md')).toBe('---\r\ndescription: Note: odd\r\nname: "To: do"\r\n---\r\nNew');
  },
);

// Setting the icon puts a front matter block above the text, and clearing it empties that block
// again. If a lone opening rule stayed behind, "One" would be read as front matter up to the rule
// before "Two".
test('clearing the only field does not swallow the text up to its next rule', async () => {
  const { dir } = setUp({ 'a.md': 'One\n---\nTwo' });
  const path = join(dir, 'a.md');
  await rpcs['memory.setIcon']({ path, icon: 'star' });
  await rpcs['memory.setIcon']({ path, icon: null });
  expect(await rpcs['memory.read']({ path })).toMatchObject({ data: { content: 'One\n---\nTwo' } });
});

test('a text between two rules at the head of a memory without front matter stays text', async () => {
  const { dir } = setUp({ 'MEMORY.md': 'Old' });
  const path = join(dir, 'MEMORY.md');
  // The second write meets the first content as the current text of the file. If its leading block
  // passed for front matter, that block would be kept and "One" would appear twice.
  for (const content of ['---\n\nOne\n\n---\n\nTwo', '---\n\nOne\n\n---\n\nThree']) {
    await rpcs['memory.write']({ path, content });
    expect(await rpcs['memory.read']({ path })).toEqual({ ok: true, data: { content } });
  }
});

test('an edit of a text that has changed meanwhile is refused', async () => {
  const { dir, read } = setUp({ 'a.md': '---\nname: A\n---\n\nOld\n' });
  const path = join(dir, 'a.md');
  const write = (content: string, previous: string) => rpcs['memory.write']({ path, content, previous });
  // The previous text is compared without the front matter, so "Old\n" matches although the file
  // begins with a name.
  expect(await write('---\nx', 'Old\n')).toEqual({ ok: true, data: { content: '---\nx' } });
  // The same previous text is out of date by now, since the first write has replaced it with
  // "---\nx".
  expect(await write('Mine', 'Old\n')).toMatchObject({ error: { category: 'conflict' } });
  expect(read('a.md')).toBe('---\nname: A\n---\n\n---\nx');
});

test('the late edit of a memory that was deleted while empty does not bring it back', async () => {
  const path = join(setUp({ 'a.md': '' }).dir, 'a.md');
  await rpcs['memory.delete']({ path });
  // A missing file and an empty one both count as the text "", so comparing texts alone would let
  // this write through and create the file again.
  expect(await rpcs['memory.write']({ path, content: 'Mine', previous: '' })).toMatchObject({
    error: { category: 'conflict' },
  });
  expect(existsSync(path)).toBe(false);
});

test('the index leads to a memory that the user creates, follows a new name, and stays as it is otherwise', async () => {
  const { dir, read } = setUp({
    'MEMORY.md': '# Index\n\n- [Old \\[1\\]](./old.md) — when planning\n',
    'old.md': '',
    'taken-out.md': '',
  });
  // A new file gets a line at the end of the index, labelled with the name in its front matter.
  await rpcs['memory.write']({ path: join(dir, 'new.md'), content: '---\nname: "New: one"\n---\n\n' });
  // In the index only the label changes, with its brackets escaped. The "./" of the link and the
  // words after it stay.
  await rpcs['memory.setName']({ path: join(dir, 'old.md'), name: 'Newer [2]' });
  // This file has no line in the index, and renaming it must not add one.
  await rpcs['memory.setName']({ path: join(dir, 'taken-out.md'), name: 'Other' });
  expect(read('MEMORY.md')).toBe(
    '# Index\n\n- [Newer \\[2\\]](./old.md) — when planning\n- [New: one](new.md)\n',
  );
  const names = ['MEMORY', 'New: one', 'Newer [2]', 'Other'];
  expect(await rpcs['memory.list']({})).toMatchObject({ data: { files: names.map((name) => ({ name })) } });
});

test('deleting a file drops its lines from the index', async () => {
  // The name ba.md ends in a.md, so a match on the end of the link would take out the wrong line.
  // Both spellings of the link to a.md have to go.
  const { dir, read } = setUp({ 'a.md': '', 'MEMORY.md': '- [A](a.md)\n- [B](ba.md)\n- [A](./a.md)\n' });
  await rpcs['memory.delete']({ path: join(dir, 'a.md') });
  expect(read('MEMORY.md')).toBe('- [B](ba.md)\n');
});

// The suffix is glued to the directory without a separator. "-other/x.md" therefore names a
// sibling directory whose path begins with the same characters, which a plain prefix check would
// let in.
test.each([
  ['memory.write', '/../x.md', 'outside the memory directory'],
  ['memory.read', '-other/x.md', 'outside the memory directory'],
  ['memory.delete', '/.seeded-defaults', 'Unsupported memory file type'],
  ['memory.write', '/log.jsonl', 'does not allow edit'],
  ['memory.setName', '/MEMORY.md', 'does not allow rename'],
] as const)('%s refuses memory%s', async (method, suffix, reason) => {
  // One set of parameters serves all the methods, as the schemas drop the keys they do not know.
  const answer = await rpcs[method]({ path: setUp({}).dir + suffix, content: '', name: 'x' });
  expect(answer).toMatchObject({
    error: { category: 'permission_denied', message: expect.stringContaining(reason) },
  });
});
