/*
 * Drives the hook with sample tool calls and checks its answer: a refusal, a rewritten input, or a
 * bare go-ahead. Most cases go through `runPreToolUseHook` with a context from `contextIn`, so
 * they also cover how its checks and rewrites follow one another. `KnownFiles` and
 * `refuseUnwritable` are called directly where a case needs exact file times or another platform.
 */
import { mkdirSync, utimesSync, writeFileSync } from 'node:fs';
import { homedir } from 'node:os';
import { join } from 'node:path';
import { tempDir } from '@ostral/testkit/temp-dir';
import { expect, onTestFinished, test, vi } from 'vitest';
import { refuseUnwritable } from './file-writes';
import { KnownFiles } from './known-files';
import { runPreToolUseHook } from './pre-tool-use';

/**
 * Matches a fragment of the reason, so its wording can change around that fragment.
 */
const denied = (reason: string) => ({
  permissionDecision: 'deny',
  permissionDecisionReason: expect.stringContaining(reason),
});

/**
 * Each call makes a new `KnownFiles`, to which no file is known yet. With no `takePdfPages` and no
 * `onChromeNeeded`, PDF inputs pass unchanged and browser tools wait for nothing.
 */
const contextIn = (root: string) => ({
  workspaceRootPath: root,
  workspaceId: 'id',
  sdkCwd: root,
  pagesFolder: join(root, 'pages'),
  knownFiles: new KnownFiles(root),
});

// The third column is the hook's specific output without its event name; undefined stands for a
// bare go-ahead. The two paths with `..` show that a path counts by where it leads:
// `labels/../permissions.json` is the guarded file at the root, while
// `.claude/skills/../settings.json` has left the skills folder and gets no `allow`.
test.each<[string, Record<string, unknown>, object | undefined]>([
  ['Bash', { command: `osascript -e 'tell application "Messages" to send "hi"'` }, denied('action card')],
  [
    'Bash',
    { command: 'osascript -e "tell app id \\"com.apple.MobileSMS\\" to send 1"' },
    denied('action card'),
  ],
  ['Bash', { command: `osascript -e 'tell application "Messages" to get chats'` }, undefined],
  ['Glob', { path: '~/notes' }, { updatedInput: { path: join(homedir(), 'notes') } }],
  ['Read', { file_path: '/chat/~$notes.docx' }, undefined],
  [
    'Read',
    { file_path: join('/chat', '~', 'notes') },
    process.platform === 'win32' ? { updatedInput: { file_path: join(homedir(), 'notes') } } : undefined,
  ],
  [
    'Edit',
    { file_path: 'labels/../permissions.json', old_string: '}', new_string: ',' },
    denied('permissions.json'),
  ],
  ['Write', { file_path: 'other/permissions.json', content: '{' }, undefined],
  ['Write', { file_path: 'permissions.json', content: '{}' }, denied('Read all of it first')],
  ['NotebookEdit', { notebook_path: 'permissions.json', new_source: '' }, denied('Read all of it first')],
  ['Write', { file_path: '.claude/skills/a/SKILL.md', content: 'x' }, { permissionDecision: 'allow' }],
  ['Write', { file_path: '.claude/skills/../settings.json', content: 'x' }, undefined],
  ['Skill', { skill: 'other:brew' }, { updatedInput: { skill: 'studio:brew' } }],
  ['Skill', { skill: 'studio:brew' }, undefined],
  ['mcp__chrome-browser__click', { uid: '1' }, { updatedInput: { uid: '1', includeSnapshot: true } }],
  ['mcp__chrome-browser__click', { includeSnapshot: false }, undefined],
])('%s %j', async (tool_name, tool_input, expected) => {
  // The Skill cases depend on this folder name: `other:brew` is to become `studio:brew`, although
  // the workspace id is `id`.
  const root = join(tempDir(), 'studio');
  mkdirSync(root);
  // The file must exist, as the refused writes are about replacing content that was not read. The
  // Edit case would turn it into `{,`.
  writeFileSync(join(root, 'permissions.json'), '{}');
  const output = await runPreToolUseHook({ tool_name, tool_input }, contextIn(root));
  // `toEqual` ignores keys that are undefined, so the cases without an expected output match `{
  // continue: true }`.
  expect(output).toEqual({
    continue: true,
    hookSpecificOutput: expected && { hookEventName: 'PreToolUse', ...expected },
  });
});

test('an upload takes the files of the chat that the agent means, and gives the copy of an attachment its name', async () => {
  const root = tempDir();
  // `giveOwnName` below answers only to this absolute path, so the test fails if the relative
  // names are not joined to the root first.
  const attached = join(root, 'id_Lease.pdf');
  const taken = join(root, 'Lease.pdf');
  const output = await runPreToolUseHook(
    {
      tool_name: 'mcp__chrome-browser__upload_file',
      tool_input: { filePaths: ['Plan.pdf', 'id_Lease.pdf'] },
    },
    { ...contextIn(root), giveOwnName: async (path) => (path === attached ? taken : path) },
  );
  expect(output.hookSpecificOutput).toMatchObject({
    updatedInput: { filePaths: [join(root, 'Plan.pdf'), taken] },
  });
});

test('a browser tool is refused when Chrome cannot start', async () => {
  // The rejection must come back as a refusal that quotes its message, and not escape from the
  // hook.
  const onChromeNeeded = () => Promise.reject(new Error('not installed'));
  const output = await runPreToolUseHook(
    { tool_name: 'mcp__chrome-browser__click', tool_input: {} },
    { ...contextIn('/w'), onChromeNeeded },
  );
  expect(output.hookSpecificOutput).toMatchObject(denied('Chrome browser is not available: not installed.'));
});

test('the agent writes over what it knows, also where a program that syncs files has rounded the time', async () => {
  const path = join(tempDir(), 'notes.md');
  const tool_input = { file_path: path };
  const known = new KnownFiles('/');
  const changeAt = (seconds: number) => utimesSync(path, seconds, seconds);
  writeFileSync(path, 'Tea');
  // This is 0.4 ms later than the time set after the note, a difference that must still count as
  // the same file.
  changeAt(1_777_852_800.5004);
  await known.note({ tool_name: 'Write', tool_input, tool_response: {} });
  changeAt(1_777_852_800.5);
  expect(await known.refuseWrite('Write', tool_input)).toBeUndefined();
  // About 1.5 s earlier than noted. An older time is a change as well, as when a former version is
  // put back.
  changeAt(1_777_852_799);
  expect(await known.refuseWrite('Write', tool_input)).toContain('may have changed');
  // What one agent of the chat has read by now, the others have not.
  await known.note({ tool_name: 'Read', tool_input, tool_response: {}, agent_id: 'sub' });
  expect(await known.refuseWrite('Write', tool_input, 'sub')).toBeUndefined();
  expect(await known.refuseWrite('Write', tool_input)).toContain('may have changed');
});

// The refused names have a folder that ends in a dot and a colon in the file name. Leading dots
// and dots within a name are fine.
test.each([
  ['Brandt Inc./Profile.txt', true],
  ['Interview: Albers.txt', true],
  ['.notes/Brandt Inc/5.1. Profile.txt', false],
])('on Windows the agent makes no file that other programs cannot open: %s', async (name, isRefused) => {
  vi.spyOn(process, 'platform', 'get').mockReturnValue('win32');
  // Also runs when the test fails; otherwise later tests would still see Windows.
  onTestFinished(() => void vi.restoreAllMocks());
  const refusal = await refuseUnwritable('Write', { file_path: name }, tempDir());
  expect(refusal !== undefined).toBe(isRefused);
});

test.each(['present_work_result', 'present_workflow_cards', 'talk_to_real_human'])(
  'a sub-agent hears that %s shows nothing when it calls it',
  async (name) => {
    const call = { tool_name: `mcp__session__${name}`, tool_input: { filePath: '/w/Song.txt' } };
    const context = contextIn('/w');
    const { hookSpecificOutput } = await runPreToolUseHook({ ...call, agent_id: 'sub' }, context);
    expect(hookSpecificOutput).toMatchObject(denied('Nothing was shown to the user'));
    // The same call without an `agent_id` comes from the chat's own agent and passes with its
    // input untouched.
    expect(await runPreToolUseHook(call, context)).toEqual({ continue: true });
  },
);
