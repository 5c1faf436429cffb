/*
 * Checks the assembled system prompt and the list of project instruction files by the text they
 * produce. Real folders are built for this, which serve as a chat's working directory or as the
 * root of the bundled assets. The expectations cover filled placeholders, the order of sections,
 * the cuts made to long texts, and which instruction files are listed.
 */
import { mkdirSync, writeFileSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { MEMORY_INDEX_FILE } from '@ostral/core/memory/memory-file';
import { tempDir } from '@ostral/testkit/temp-dir';
import { expect, onTestFinished, test } from 'vitest';
import { getMemoryDir } from '../config/config-dir';
import { useFreshConfigFolder } from '../config/config-folder.fixture';
import { setBundledAssetsRoot } from '../paths/bundled-assets';
import { writeFiles } from '../workspaces/workspace.fixture';
import { getContactsFilePath } from './contacts-file';
import { getProjectContextFilesPrompt } from './project-context-files';
import { getSystemPrompt } from './system-prompt';

useFreshConfigFolder();

function folderWith(paths: string[], content = ''): string {
  const folder = tempDir();
  for (const path of paths) {
    mkdirSync(dirname(join(folder, path)), { recursive: true });
    writeFileSync(join(folder, path), content);
  }
  return folder;
}

test('the shipped instruction has every placeholder filled, in both modes', () => {
  // Only the keys of the schema matter here: they become the parameter list in the code mode text.
  // The second tool lacks the codeMode flag and must appear in neither prompt.
  const researchTools = [
    {
      name: 'flight_search',
      description: '\nFinds flights.\nMore.',
      schema: { from: 1, to: 1 },
      codeMode: true,
    },
    { name: 'direct_only', description: '', schema: {} },
  ];
  const plain = getSystemPrompt({ researchTools });
  const codeMode = getSystemPrompt({ researchTools, codeModeEnabled: true });
  expect(plain + codeMode).not.toMatch(/\{\{[A-Z_]+\}\}|direct_only/);
  expect(plain).toContain(getContactsFilePath());
  expect(plain).not.toContain('mcp__connectors__');
  expect(codeMode).toContain('- `flight_search({ from, to })` — Finds flights.\n');
});

// A blank file falls back to a built-in text. In the second case the known placeholder is filled
// with nothing, as code mode is off, and the unknown one stays as written.
test.each([
  [' \n', 'chief of staff'],
  ['A{{CODE_MODE_PROMPT}}B {{UNKNOWN}}', '>\nAB {{UNKNOWN}}\n</prompt_module>'],
])('a CORE.md of %j gives %j', (content, expected) => {
  setBundledAssetsRoot(folderWith(['resources/prompts/CORE.md'], content));
  // The assets root is shared by the whole module, so without this the later tests would read the
  // temporary CORE.md.
  onTestFinished(() => setBundledAssetsRoot(process.cwd()));
  expect(getSystemPrompt()).toContain(expected);
});

test('of a memory that is too long for every chat, the agent is to search the rest', () => {
  writeFiles(getMemoryDir(), { [MEMORY_INDEX_FILE]: 'Term\n'.repeat(10_000) });
  const [, told = ''] = /((?:Term\n)+)\nThere is still more in it: search/.exec(getSystemPrompt()) ?? [];
  // The first 200 lines, 999 characters without their last line break, count as shown elsewhere.
  // The slice from there to 25,000 starts with that break, which is trimmed, and leaves 4,800
  // lines of five characters.
  expect(told).toHaveLength(24_000);
});

test('sections come in a fixed order, and only when they have content', () => {
  const prompt = getSystemPrompt({
    debugMode: { enabled: true, logFilePath: '/logs/main.log' },
    workingDirectory: folderWith(['CLAUDE.md']),
    writingStyles: [{ platform: 'gmail', content: 'x'.repeat(5000) }],
    advisorModel: 'claude-opus-4-7',
    extraSystemPromptSections: ['EXTRA'],
    onboardingNextStepsHint: 'HINT',
  });
  // The s flag lets the dots run across lines, so one pattern fixes the order from the first
  // character to the last. The style text of 5000 characters is cut to 4096.
  expect(prompt).toMatch(
    /^<tarnovel_agent_environment .*<\/prompt_module>\n\n## User Preferences.*\n\n## Debug Mode.*\n<project_context_files .*gmail\nx{4096}\n\n\.\.\. \(truncated\).*model: "opus".*\n\nEXTRA\n\nHINT$/s,
  );
  expect(getSystemPrompt()).not.toMatch(/## Debug|<project_context|advisor/);
});

test('project context files are found in any case, outside dependency and dot folders, shallowest first', () => {
  // Only "site" is a repository. The file under "applications" is therefore left out, while the
  // one at the root needs no repository. The slice drops the three lines before the list and the
  // closing tag.
  const sent = folderWith(['CLAUDE.md', 'applications/claude.md', 'site/.git/HEAD', 'site/CLAUDE.md']);
  expect(getProjectContextFilesPrompt(sent).split('\n').slice(3, -1)).toEqual([
    '- CLAUDE.md (root)',
    '- site/CLAUDE.md',
  ]);
  // With the whole folder a repository, depth decides the order: "docs" comes before
  // ".claude/rules/a", though it would sort after it by name.
  const folder = folderWith([
    '.git/HEAD',
    'docs/Claude.local.md',
    'CLAUDE.md',
    '.claude/rules/a/b.md',
    'a/node_modules/x/CLAUDE.md',
    '.hidden/CLAUDE.md',
  ]);
  expect(getProjectContextFilesPrompt(folder).split('\n').slice(3, -1)).toEqual([
    '- CLAUDE.md (root)',
    '- docs/Claude.local.md',
    '- .claude/rules/a/b.md',
  ]);
  const many = folderWith(['.git/HEAD', ...Array.from({ length: 45 }, (_, index) => `${index}/claude.md`)]);
  expect(getProjectContextFilesPrompt(many).match(/^- /gm)).toHaveLength(30);
});
