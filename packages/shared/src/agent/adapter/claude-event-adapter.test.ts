import { randomUUID } from 'node:crypto';
import { expect, test, vi } from 'vitest';
import { ClaudeEventAdapter } from './claude-event-adapter';

test.each([
  ['the sign of life of a long call starts no tool', true, ['task_progress']],
  ['progress of a call that was never announced starts it', undefined, ['task_progress', 'tool_start']],
])('%s', (_name, heartbeat, eventTypes) => {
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
  expect(events[0]).toMatchObject({ toolUseId: 'call-1', elapsedSeconds: 30 });
});

test.each([
  ['a task in the background gets a row as it ends', '/tmp/task.output', true],
  ['a call that merely took some seconds gets none', '', false],
])('%s', (_name, outputFile, hasRow) => {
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
