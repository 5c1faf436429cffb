/*
 * Feeds hand-made engine messages to the adapter and checks the agent events that come out. Each
 * case makes its own adapter, because it remembers tools, held text and held failures from one
 * message to the next. The last test depends on that memory and sends a whole sequence through one
 * adapter.
 */
import { randomUUID } from 'node:crypto';
import { expect, test, vi } from 'vitest';
import { ClaudeEventAdapter } from './claude-event-adapter';
import type { EngineMessage } from './engine-message';

test.each([
  ['the sign of life of a long call starts no tool', true, ['task_progress']],
  ['progress of a call that was never announced starts it', undefined, ['task_progress', 'tool_start']],
])('%s', (_name, heartbeat, eventTypes) => {
  // The adapter has seen no start of this call, so only the heartbeat flag decides whether one is
  // made up from the progress.
  const events = new ClaudeEventAdapter({ mapSDKError: vi.fn() }).adapt({
    type: 'tool_progress',
    tool_use_id: 'progress-1',
    tool_name: 'Bash',
    parent_tool_use_id: 'call-1',
    elapsed_time_seconds: 30,
    heartbeat,
    uuid: randomUUID(),
    session_id: 'session-1',
  });
  expect(events.map(({ type }) => type)).toEqual(eventTypes);
  // Progress is credited to the parent call rather than to progress-1, the id of the call itself.
  expect(events[0]).toMatchObject({ toolUseId: 'call-1', elapsedSeconds: 30 });
});

test.each([
  ['a task in the background gets a row as it ends', '/tmp/task.output', true],
  ['a call that merely took some seconds gets none', '', false],
])('%s', (_name, outputFile, hasRow) => {
  // The two cases differ only in `output_file`; an empty one marks the notification to be left out
  // of the transcript.
  const [event] = new ClaudeEventAdapter({ mapSDKError: vi.fn() }).adapt({
    type: 'system',
    subtype: 'task_notification',
    task_id: 'task-1',
    status: 'completed',
    output_file: outputFile,
    summary: 'Build',
    uuid: randomUUID(),
    session_id: 'session-1',
  });
  expect(event?.type === 'task_notification' && !event.skipTranscript).toBe(hasRow);
});

test('a result that comes in blocks is told as its text, without its pictures', () => {
  // The text block looks like JSON itself, so this also shows that it is passed on as it stands.
  const data = 'iVBORw0KGgo=';
  const [event] = new ClaudeEventAdapter({ mapSDKError: vi.fn() }).adapt({
    type: 'user',
    message: {
      role: 'user',
      content: [
        {
          type: 'tool_result',
          tool_use_id: 'call-1',
          content: [
            { type: 'text', text: '{"output":{}}' },
            { type: 'image', source: { type: 'base64', media_type: 'image/png', data } },
          ],
        },
      ],
    },
    parent_tool_use_id: null,
  });
  expect(event).toMatchObject({ type: 'tool_result', text: '{"output":{}}' });
});

test.each([
  ['goes on from its result, as after a refusal', 'requesting', []],
  ['stops', 'nothing', ['typed_error']],
])(
  'a reply that fails behind a whole call fails the turn only when the engine %s',
  (_name, next, failures) => {
    // The mock returns undefined, so the expected `typed_error` can only come from classifying the
    // reply's text.
    const adapter = new ClaudeEventAdapter({ mapSDKError: vi.fn() });
    const common = { uuid: randomUUID(), session_id: 'session-1' };
    const reply = (content: unknown[], error?: string) => ({
      ...common,
      type: 'assistant',
      parent_tool_use_id: null,
      message: { content },
      error,
    });
    // The first reply holds a whole call, so the failure of the second is held back. A
    // "requesting" status drops it; any other status leaves it for "idle" to release.
    const messages = [
      reply([{ type: 'tool_use', id: 'call-1', name: 'Bash', input: { command: 'ls' } }]),
      reply([{ type: 'text', text: 'API Error: 529 Overloaded' }], 'invalid_request'),
      { ...common, type: 'system', subtype: 'status', status: next },
      { ...common, type: 'system', subtype: 'session_state_changed', state: 'idle' },
    ] as unknown as EngineMessage[];
    const events = messages.flatMap((message) => adapter.adapt(message));
    // Other events, such as the start of the call and the session state, are not under test.
    expect(events.map(({ type }) => type).filter((type) => type === 'typed_error')).toEqual(failures);
  },
);
