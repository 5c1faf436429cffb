/*
 * Checks how tool calls are labelled and where the card of a presented file leads. The first tests
 * resolve names, one call at a time and then over a whole transcript with skills on disk. The
 * later ones present files from lasting, temporary and restricted places and compare the rewritten
 * input. They work on real files in folders made for the test, apart from `/etc/hosts`, which is
 * only read.
 */
import { randomUUID } from 'node:crypto';
import { homedir } from 'node:os';
import { join } from 'node:path';
import { putConfig } from '@ostral/shared/config/config-folder.fixture';
import { setBundledAssetsRoot } from '@ostral/shared/paths/bundled-assets';
import { assistantEntry } from '@ostral/shared/sessions/entries.fixture';
import { getSessionPath } from '@ostral/shared/sessions/session-paths';
import { writeOstralSidecar } from '@ostral/shared/sessions/sidecar';
import { setUpWorkspace, skillText, writeFiles } from '@ostral/shared/workspaces/workspace.fixture';
import { needs } from '@ostral/testkit/needs';
import { tempDir } from '@ostral/testkit/temp-dir';
import { beforeEach, expect, test } from 'vitest';
import { findOwnFile } from '../../attachments/own-file';
import { setWorkingFolderSource } from '../../platform/validate-file-path';
import { setUpStore } from '../store/store.fixture';
import { attachToolDisplayMetaToTranscriptEntries, resolveToolDisplayMeta } from './tool-display-meta';
import { normalizePresentWorkResultArtifactInput } from './work-result-input';

// Only these three logos exist, which decides the icon column below. The logo cache outlives a
// single test, misses included, so the set has to be the same each time.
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

/**
 * Two accounts of one app, so that the label is needed to tell them apart.
 */
const two = { gmail: 'a@x.test', 'gmail-2': 'b@x.test' };

// Each row holds the tool name, the account labels, the expected name and category, and whether an
// icon is expected. The lone `gmail` account shows no label, and `gmail-2` without labels keeps
// its number. `constructor` would go wrong if a lookup reached inherited properties.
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
  // `frobnicate` matches no tool icon, so the `Bash` row falls back to the fixed name. The MCP
  // rows ignore the input.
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
  // Only the part after the last colon names the skill, so the first call finds `brief` in the
  // workspace and the third finds `tidy` in the working directory. The second finds none and stays
  // bare, because `Skill` has no fixed name to fall back on.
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
  // `toBe` asks for the same object: blocks that already have display data are skipped, so a
  // second pass must not copy the entry.
  expect(attachToolDisplayMetaToTranscriptEntries(once, places)[0]).toBe(once[0]);
});

test('a card leads to the deliverable itself, and to a copy only of what does not last', async () => {
  const session = await setUpStore().create();
  const { rootPath } = session.workspace;
  const inSession = (name: string) => join(getSessionPath(rootPath, session.id), name);
  const temporary = tempDir();
  // This name is stored in decomposed form, with the umlaut as two characters. The reference that
  // comes back must carry the spelling on disk.
  writeFiles(temporary, { 'report.txt': 'done', ['Müller.txt'.normalize('NFD')]: 'CV' });
  writeFiles(homedir(), { 'letter.txt': 'Dear' });
  // Stored attachments carry an id before their name, which the copy in `downloads` must lose.
  const attached = `attachments/${randomUUID()}_brief.txt`;
  writeFiles(inSession('.'), { [attached]: 'changed', 'plan.txt': '1.' });
  const present = (filePath: string) =>
    normalizePresentWorkResultArtifactInput(session, 'mcp__session__present_work_result', { filePath });

  // The first two files last where they are. The third path is relative, so it is returned
  // untouched and the file need not exist.
  for (const own of [join(homedir(), 'letter.txt'), inSession('plan.txt'), 'downloads/old.txt'])
    expect(await present(own)).toEqual({ filePath: own });
  expect(await present(join(temporary, 'report.txt'))).toEqual({ filePath: 'downloads/report.txt' });
  expect(await present(join(temporary, 'Müller.txt'))).toEqual({
    filePath: `downloads/${'Müller.txt'.normalize('NFD')}`,
  });
  // Relies on the copy made above: a path into `downloads` becomes a reference and is not imported
  // a second time.
  expect(await present(inSession('downloads/report.txt'))).toEqual({ filePath: 'downloads/report.txt' });
  expect(await present(inSession(attached))).toEqual({ filePath: 'downloads/brief.txt' });
  // On failure `filePath` is left out, so the card has no path that leads nowhere.
  expect(await present(join(temporary, 'gone.txt'))).toEqual({
    artifactStatus: 'import_failed',
    artifactError: 'file_missing',
    artifactMessage: expect.any(String),
  });
});

test('a deliverable where pages may open nothing, or only while a chat works there, is reached through its copy', async () => {
  needs('/etc/hosts');
  // A chat works in `/etc` now, yet the file is still copied, because the check is made without
  // any working folders.
  setWorkingFolderSource(() => ['/etc']);
  const { workspace, id } = await setUpStore().create();
  const input = { filePath: '/etc/hosts' };
  // `originalPath` is added only for a file that lasts, so that its card can lead past the copy.
  expect(
    await normalizePresentWorkResultArtifactInput({ workspace, id }, 'present_work_result', input),
  ).toEqual({ filePath: 'downloads/hosts', originalPath: '/etc/hosts' });
  putConfig({ workspaces: [workspace] });
  const copy = join(getSessionPath(workspace.rootPath, id), 'downloads', 'hosts');
  // Records which file the copy was made from, so that `findOwnFile` can go from the copy back to
  // the original.
  writeOstralSidecar(workspace.rootPath, id, {
    sidecarVersion: 1,
    sessionId: id,
    createdAt: 1,
    lastUsedAt: 1,
    sessionFileRefsByToolUseId: { t: { ref: 'downloads/hosts', originalPath: '/etc/hosts' } },
  });
  expect(await findOwnFile(copy)).toBe('/etc/hosts');
});
