/*
 * Runs single engine rows through the projection and checks which are hidden, which become
 * entries, and what text, badges and fields these carry. Small builders make user rows and rows
 * for messages queued during a turn, and a helper projects them with a fixed session id and one
 * known skill. The last test stands apart: it checks the folder name that sdkProjectKeyFromCwd
 * derives from a path past the length limit.
 */
import { resolve } from 'node:path';
import { formatFilesOnlyText } from '@ostral/core/sessions/attachment-context';
import { visibleSessionEntryText } from '@ostral/core/sessions/session-preview';
import { expect, test } from 'vitest';
import { sdkProjectKeyFromCwd } from './sdk-session-store';
import { projectSdkStoreRowToOstralTranscriptEntry } from './transcript-projection';

const user = (content: unknown, extra = {}) => ({
  type: 'user',
  uuid: 'u',
  message: { role: 'user', content },
  ...extra,
});
/**
 * The row's own uuid is 'a', but the projected entry is expected to carry the source_uuid, 'u'.
 * Extra fields land inside the attachment, not on the row.
 */
const duringTurn = (prompt: unknown, extra = {}) => ({
  type: 'attachment',
  uuid: 'a',
  attachment: { type: 'queued_command', prompt, source_uuid: 'u', ...extra },
});
const project = (row: unknown) =>
  projectSdkStoreRowToOstralTranscriptEntry(row, 'E', {
    skills: [{ slug: 'review', sdkCommand: 'ws:review' }],
  });
const DATE = "**USER'S DATE AND TIME: now**\n<sources></sources>";

// Some of these lack what their kind needs: the assistant row a uuid, the compact_boundary its
// metadata. The subtype 'toString' is a name that plain objects inherit, so a careless lookup
// would take it for a known one.
test.each([
  user('x', { isMeta: true }),
  user('x', { isCompactSummary: true }),
  user('x', { teamName: '' }),
  user('x', { origin: { kind: 'coordinator' } }),
  user('<command-name>/compact</command-name>'),
  user('<command-name>/model</command-name>', { noCommandRan: true }),
  user('see <local-command-stdout>'),
  user('<task-notification>no id'),
  user('<session_state>x'),
  user(DATE),
  duringTurn('x', { isMeta: true, origin: { kind: 'unclassified' } }),
  { type: 'assistant', message: {} },
  { type: 'system', uuid: 's', subtype: 'toString' },
  { type: 'system', uuid: 's', subtype: 'compact_boundary' },
  { type: 'attachment', uuid: 'g', attachment: { type: 'goal_status', condition: 'c', met: false } },
  null,
])('hides %j', (row) => expect(project(row)).toBeNull());

test.each([
  ['<b>bold</b>', '<b>bold</b>'],
  ['<command-name>goal</command-name><command-args>ship it</command-args>', '/goal ship it'],
  ['<command-name>/review</command-name><command-args>the plan</command-args>', '/review the plan'],
  [`${DATE}\n[Attached file: a]\n[Stored at: /a]\n\n[Attached file: b]\n[Session file: b]\n\nHello`, 'Hello'],
])('shows %j as %j', (content, expected) =>
  expect(visibleSessionEntryText(project(user(content))!)).toBe(expected),
);

test('shows no words for a message that is nothing but files', () => {
  const row = user([{ type: 'text', text: formatFilesOnlyText(['a [1].txt', 'b.png']) }]);
  expect(project(row)).toMatchObject({ message: { content: [] } });
});

test('shows a message in which the user quotes a marker', () => {
  const text = '<skill>a</skill> What is <command-name>x</command-name> in <local-command-stdout>?';
  const content = [{ type: 'text', text }];
  // In the cases above, a plain user row with <local-command-stdout> in its text is hidden; these
  // two carry promptSource or commandMode and must keep every word.
  const rows = [user(content, { promptSource: 'sdk' }), duringTurn(content, { commandMode: 'prompt' })];
  expect(rows.map((row) => visibleSessionEntryText(project(row)!))).toEqual([text, text]);
});

test.each(['<command-name>/x</command-name>', '<local-command-stdout>', '<skill>', '/review '])(
  'keeps tool output that reads %j',
  (content) => {
    // toEqual also fails on an added field, so this shows that '/review ' gets no badge inside a
    // tool result.
    const row = user([{ type: 'tool_result', tool_use_id: 't', content }]);
    expect(project(row)).toEqual({ ...row, session_id: 'E', parent_tool_use_id: null });
  },
);

test('leaves out the pictures that the agent was shown, which are too much for a window after a few weeks', () => {
  const picture = { type: 'image', source: { type: 'base64', media_type: 'image/png', data: 'AAAA' } };
  const text = { type: 'text', text: 'A fox' };
  const rowWith = (...content: object[]) => user([{ type: 'tool_result', tool_use_id: 't', content }]);
  // The second copy in toolUseResult has to go too, or the picture's data would still reach the
  // window.
  const row = { ...rowWith(text, picture), toolUseResult: { file: { base64: 'AAAA' } } };
  expect(project(row)).toEqual({
    ...rowWith(text, { type: 'image' }),
    session_id: 'E',
    parent_tool_use_id: null,
  });
});

// Only the listed fields are compared. '&amp;lt;' must be unescaped once, to '&lt;' and not on to
// '<', and a row's own sessionId 'S' wins over the fallback 'E'.
test.each([
  [duringTurn([{ type: 'text', text: 'x' }]), { type: 'user', uuid: 'u', message: { role: 'user' } }],
  [
    duringTurn('<task-notification><task-id>7</task-id>', { origin: { kind: 'task-notification' } }),
    { subtype: 'task_notification', taskId: '7' },
  ],
  [user('/review x'), { ostral: { badges: [{ type: 'skill', start: 0 }] } }],
  [
    user(
      '<task-notification><task-id>7</task-id><summary>Lint &amp; &amp;lt;</summary><usage><total_tokens>1200</total_tokens></usage>',
      { sessionId: 'S' },
    ),
    {
      subtype: 'task_notification',
      session_id: 'S',
      taskId: '7',
      summary: 'Lint & &lt;',
      usage: { totalTokens: 1200 },
    },
  ],
  [
    {
      type: 'system',
      uuid: 's',
      subtype: 'compact_boundary',
      compactMetadata: { preTokens: 5, trigger: 'auto' },
    },
    { compact_metadata: { pre_tokens: 5, trigger: 'auto' } },
  ],
  [
    { type: 'attachment', uuid: 'g', attachment: { type: 'goal_status', condition: 'c', met: true } },
    { goalKind: 'complete', reason: '' },
  ],
])('projects %j', (row, expected) => expect(project(row)).toMatchObject(expected));

/** What the engine called them. */
const LONG_FOLDERS = [
  [`/data/${'x'.repeat(250)}`, `-data-${'x'.repeat(194)}-3kzjp2`],
  [`C:\\data\\${'x'.repeat(200)}`, `C--data-${'x'.repeat(192)}-5pbm0d`],
] as const;
/**
 * A path of the other system is changed by resolve, which sdkProjectKeyFromCwd calls as well, so
 * its expected name could not come out here.
 */
const isOfThisSystem = ([path]: readonly [string, string]) => resolve(path) === path;

test.each(LONG_FOLDERS.filter(isOfThisSystem))(
  'names a long working folder as the engine does',
  (path, name) => {
    // Keeps 200 characters, here '-data-' and 194 of the 250 x, then adds a dash and the hash of
    // the whole path in base 36.
    expect(sdkProjectKeyFromCwd(path)).toBe(name);
  },
);
