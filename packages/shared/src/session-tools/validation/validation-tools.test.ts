/*
 * Checks the validation tools mostly as an agent meets them: through a connected session server,
 * on files written to a temporary workspace. The last test calls the config handler directly,
 * because it needs a context without validators, which the server never builds. Expected texts are
 * partial in most cases, so wording around them may change freely.
 */
import { handleConfigValidate } from '@ostral/session-tools-core/validation/config-validate';
import { tempDir } from '@ostral/testkit/temp-dir';
import { connectToolServer } from '@ostral/testkit/tool-client';
import { expect, test } from 'vitest';
import { put, useFreshConfigFolder } from '../../config/config-folder.fixture';
import { writeFiles } from '../../workspaces/workspace.fixture';
import { createSessionScopedTools } from '../session-scoped-tools';
import { createClaudeContext } from './tool-context';

useFreshConfigFolder();

// Each row holds the tool, its arguments, the expected `isError` and a part of the text. A failed
// config check is still a successful answer, hence `false` in the first row, while an unknown
// target or a faulty skill gives `true`.
test.each([
  ['config_validate', { target: 'permissions' }, false, '✗ Validation failed\n\nErrors:\n  - '],
  [
    'config_validate',
    { target: 'hooks' },
    true,
    '[ERROR] Unknown validation target: hooks. Valid targets: config, preferences, permissions, tool-icons, all',
  ],
  ['skill_validate', { skillSlug: '../My Skill!' }, true, "    → Suggested: 'my-skill'"],
  ['skill_validate', { skillSlug: 'missing' }, true, 'SKILL.md. Create it with YAML frontmatter.'],
  ['skill_validate', { skillSlug: 'blank' }, true, '  - content: Skill content is empty'],
  ['skill_validate', { skillSlug: 'lower' }, false, '✓ Validation passed'],
  ['skill_validate', { skillSlug: 'fees' }, false, 'take the place of $5, $10. Write an amount as \\$5'],
  ['mermaid_validate', { code: 'sequenceDiagram\n A->>B: Hi', render: true }, false, '"valid": true'],
  ['mermaid_validate', { code: '' }, true, 'Empty mermaid diagram'],
])('%s %j', async (name, args, isError, text) => {
  // Every row gets the same files. The lone brace makes the permissions unparsable, and `lower`
  // shows that a lowercase file name is accepted. In `fees` only $5 and $10 are reported: the
  // amount in the description, the escaped one, those with decimals or thousands and US$3 are not.
  const root = tempDir();
  writeFiles(root, {
    'permissions.json': '{',
    'skills/blank/SKILL.md': '---\nname: Blank\n---\n',
    'skills/lower/skill.md': '---\nname: Lower\ndescription: Works\n---\nDo it.',
    'skills/fees/SKILL.md':
      '---\nname: Fees\ndescription: Up to $9\n---\nA fee of $5, or ($10). Not \\$2, $2.50, $1,000 or US$3.',
  });
  const tools = await connectToolServer(createSessionScopedTools('s', root, 'w'));
  expect(await tools.call(name, args)).toEqual({ isError, text: expect.stringContaining(text) });
});

test('a check of everything names each file, and every skill without an icon once', async () => {
  const root = tempDir();
  const skill = '---\nname: Skill\ndescription: Works\n---\nDo it.';
  writeFiles(root, {
    'permissions.json': '{',
    'skills/a/SKILL.md': skill,
    'skills/b/SKILL.md': skill,
    'skills/c/SKILL.md': skill.replace('Works', 'Works\nicon: 🥡'),
  });
  // Skill `c` has an icon, so only `a` and `b` are named, joined in one line.
  const tools = await connectToolServer(createSessionScopedTools('s', root, 'w'));
  const { text } = await tools.call('config_validate', { target: 'all' });
  expect(text).toContain('permissions.json: ');
  expect(text.match(/.*No icon found.*/g)).toEqual(['  - skills/a/, skills/b/: icon: No icon found']);
});

// Without hiding, `skill_validate` would stand between these two. The unknown name has no effect.
test('a hidden tool is absent, and the others keep their order', async () => {
  const tools = await connectToolServer(
    createSessionScopedTools('s', tempDir(), '', { hiddenToolNames: ['skill_validate', 'unknown'] }),
  );
  expect((await tools.toolNames()).slice(0, 2)).toEqual(['config_validate', 'mermaid_validate']);
});

// The byte order mark must not break parsing, and `null` is valid JSON that still lacks its
// fields. Absent preferences are reported, whereas absent permissions pass.
test('without validators the files need only be JSON with their required fields', async () => {
  const context = { ...createClaudeContext(tempDir()), validators: undefined };
  const report = async (target: string) => (await handleConfigValidate(context, { target })).content[0]?.text;
  put('config.json', '\uFEFF{"workspaces":[]}');
  put('tool-icons/tool-icons.json', 'null');
  expect(await report('config')).toBe('✓ Validation passed');
  expect(await report('tool-icons')).toContain('Missing required field: version');
  expect(await report('all')).toContain('preferences.json: File not found');
  expect(await report('permissions')).toBe('✓ No workspace permissions.json (using defaults)');
});
