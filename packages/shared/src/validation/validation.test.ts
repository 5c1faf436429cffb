/*
 * Tests validation from the outside: a path is mapped to a kind of configuration file, and the
 * content is checked as that kind. The table compares the exact error paths in order. Further
 * tests cover paths that must not be recognized and a full run over a workspace on disk.
 */
import { expect, test } from 'vitest';
import { setUpWorkspace, skillText, writeFiles } from '../workspaces/workspace.fixture';
import { detectConfigFileType, validateConfigFileContent } from './config-file-detection';
import { validateAll } from './validate-all';

/**
 * Leaves out `mcp`, so used alone it fails the whole-object rule and gives an error at `root`.
 */
const source = { id: 'a', name: 'A', slug: 'a', enabled: true, provider: 'a', type: 'mcp' };
const mcp = { url: 'https://example.com', authType: 'none' };
const label = { id: 'work', name: 'Work', icon: 'star' };
const automation = {
  id: 'a',
  name: 'A',
  prompt: 'Go',
  cron: '0 9 * * 1-5',
  enabled: true,
  createdAt: 0,
  updatedAt: 0,
};

// Rows with several paths show that checks go on after a first problem. The broken YAML row has
// only `frontmatter`, although its folder name is invalid too, because parsing stops that check
// early.
test.each([
  ['skills/a/SKILL.md', skillText('a', 'persona: ceo\npreviewId: " meeting-prep "'), []],
  ['skills/My Skill/SKILL.md', '---\nname: [\n---\nBody', ['frontmatter']],
  ['skills/My Skill/SKILL.md', '---\nname: a\n---\n', ['slug', 'description', 'content']],
  ['skills/a/SKILL.md', skillText('a', 'previewId: Meeting Prep'), ['previewId']],
  ['skills/a/SKILL.md', '---\n- list\n---\nBody', ['root']],
  ['sources/a/config.json', { ...source, mcp, brand: {} }, []],
  ['sources/a/config.json', source, ['root']],
  [
    'sources/a/config.json',
    { ...source, mcp: { transport: 'stdio' }, brand: { color: 'pink' } },
    ['mcp', 'brand.color'],
  ],
  ['labels/config.json', { version: 2, labels: [label, label] }, ['labels[1].id']],
  ['labels/config.json', { version: 1, labels: [label] }, ['version']],
  ['permissions.json', '{', ['']],
  ['connectors/a/permissions.json', { disallowedTools: 'Bash' }, ['disallowedTools']],
  ['automations.json', { version: 1, automations: [automation] }, []],
  ['automations.json', [], ['']],
  [
    'automations.json',
    { version: 1, automations: [{ ...automation, cron: '0 9 1 * 1', timezone: 'Mars' }] },
    ['automations.0.cron', 'automations.0.timezone'],
  ],
])('a write of %s with %j has errors at %j', (file, content, paths) => {
  // Paths are given in Windows form, for example `C:\ws\skills\a\SKILL.md`, so detection has to
  // cope with backslashes on any platform.
  const detection = detectConfigFileType(`C:\\ws\\${file.replaceAll('/', '\\')}`, 'C:\\ws');
  const { errors } = validateConfigFileContent(
    detection!,
    typeof content === 'string' ? content : JSON.stringify(content),
  );
  expect(errors.map(({ path }) => path)).toEqual(paths);
});

// The first path merely begins with the same characters as `/ws`, so a plain prefix test would
// wrongly match it. The second has a known file name, but in a session's folder.
test.each(['/ws-2/permissions.json', '/ws/sessions/a/permissions.json'])(
  '%s is no configuration file',
  (path) => {
    expect(detectConfigFileType(path, '/ws')).toBeNull();
  },
);

test('the whole check walks sources and skills', () => {
  const { root } = setUpWorkspace();
  // `notes.md` makes `skills/b` exist as a folder without a SKILL.md.
  writeFiles(root, {
    'connectors/a/config.json': JSON.stringify({ ...source, mcp }),
    'skills/a/SKILL.md': skillText('a'),
    'skills/b/notes.md': '',
  });
  const { errors, warnings } = validateAll(root, root);
  // The array must match in length, so this also shows that no other validator reports an error.
  expect(errors).toMatchObject([{ file: 'skills/b/SKILL.md', message: 'SKILL.md not found' }]);
  // Other warnings may occur, so only the presence of these three is required.
  expect(warnings.map(({ file }) => file)).toEqual(
    expect.arrayContaining(['sources/a/guide.md', 'skills/a/', 'permissions.json']),
  );
});
