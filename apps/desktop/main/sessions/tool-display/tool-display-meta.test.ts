import { join } from 'node:path';
import { setBundledAssetsRoot } from '@ostral/shared/paths/bundled-assets';
import { assistantEntry } from '@ostral/shared/sessions/entries.fixture';
import { getSessionPath } from '@ostral/shared/sessions/session-paths';
import { setUpWorkspace, skillText, writeFiles } from '@ostral/shared/workspaces/workspace.fixture';
import { tempDir } from '@ostral/testkit/temp-dir';
import { beforeEach, expect, test } from 'vitest';
import { setUpStore } from '../store/store.fixture';
import { attachToolDisplayMetaToTranscriptEntries, resolveToolDisplayMeta } from './tool-display-meta';
import { normalizePresentWorkResultArtifactInput } from './work-result-input';

beforeEach(() => {
  setUpWorkspace();
  const assets = tempDir();
  const logos = ['apple-notes', 'gmail', 'github'].map((slug) => [
    `resources/integration-logos/${slug}.svg`,
    '<svg/>',
  ]);
  writeFiles(assets, Object.fromEntries(logos));
  setBundledAssetsRoot(assets);
});

const two = { gmail: 'a@x.test', 'gmail-2': 'b@x.test' };

test.each([
  ['mcp__session__apple_notes_create_note', {}, 'Apple Notes — Create Note', 'source', true],
  ['mcp__session__call_llm', {}, 'Session Tools — LLM Query', 'native', false],
  ['mcp__gmail-2__gmail_send_email', two, 'Gmail • b@x.test — Send Email', 'source', true],
  ['mcp__gmail__gmail_send_email', { gmail: 'a@x.test' }, 'Gmail — Send Email', 'source', true],
  ['mcp__gmail-2__send', {}, 'Gmail 2 — Send', 'source', true],
  ['mcp__my-tools__list-all_things', {}, 'My Tools — List All Things', 'source', false],
  ['mcp__constructor__run', {}, 'Constructor — Run', 'source', false],
  ['mcp__composio__GITHUB_CREATE_ISSUE', {}, 'GitHub — Create Issue', 'source', true],
  ['Bash', {}, 'Terminal', 'native', false],
])('%s with the labels %j shows as %s', (toolName, labels, displayName, category, hasIcon) => {
  const meta = resolveToolDisplayMeta(
    toolName,
    { command: 'frobnicate' },
    { workspaceRootPath: tempDir() },
    labels,
  );
  expect(meta).toMatchObject({ displayName, category });
  expect(Boolean(meta?.iconDataUrl)).toBe(hasIcon);
});

test('a loaded transcript gains display data once, and only where there is some', () => {
  const places = { workspaceRootPath: tempDir(), workingDirectory: tempDir() };
  writeFiles(places.workspaceRootPath, { 'skills/brief/SKILL.md': skillText('Morning brief') });
  writeFiles(places.workingDirectory, { '.claude/skills/tidy/SKILL.md': skillText('Tidy up') });
  const entry = assistantEntry('a', '');
  entry.message.content = [
    { type: 'tool_use', id: '1', name: 'Skill', input: { skill: 'plugin:x:brief' } },
    { type: 'tool_use', id: '2', name: 'Skill', input: { skill: 'unknown' } },
    { type: 'tool_use', id: '3', name: 'Skill', input: { skill: '.claude:tidy' } },
  ];
  const once = attachToolDisplayMetaToTranscriptEntries([entry], places);
  expect(once).toMatchObject([
    {
      message: {
        content: [
          { toolDisplayMeta: { displayName: 'Morning brief', category: 'skill' } },
          { id: '2' },
          { toolDisplayMeta: { displayName: 'Tidy up' } },
        ],
      },
    },
  ]);
  expect(attachToolDisplayMetaToTranscriptEntries(once, places)[0]).toBe(once[0]);
});

test('a deliverable is copied into the session, and a missing one is marked', async () => {
  const session = await setUpStore().create();
  const dir = tempDir();
  writeFiles(dir, { 'report.txt': 'done' });
  const present = (filePath: string) =>
    normalizePresentWorkResultArtifactInput(session, 'mcp__session__present_work_result', { filePath });

  const { filePath } = await present(join(dir, 'report.txt'));
  expect(filePath).toMatch(/^downloads\/.*report\.txt$/);
  const copy = join(getSessionPath(session.workspace.rootPath, session.id), String(filePath));
  expect(await present(copy)).toEqual({ filePath });
  expect(await present('downloads/old.txt')).toEqual({ filePath: 'downloads/old.txt' });
  const table = join(session.workspace.rootPath, 'crm', 'leads.csv');
  expect(await present(table)).toEqual({ filePath: table });
  expect(await present(join(dir, 'gone.txt'))).toEqual({
    artifactStatus: 'import_failed',
    artifactError: 'file_missing',
    artifactMessage: expect.any(String),
  });
});
