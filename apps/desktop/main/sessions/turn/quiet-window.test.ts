/*
 * Checks after which orders of events a silence counts as the end of a turn. Each case feeds a
 * real tracker and a real backstop on fake timers, then counts the calls of `onQuiet`.
 */
import type { AgentEvent } from '@ostral/core/agent/agent-event';
import { expect, onTestFinished, test, vi } from 'vitest';
import { QUIET_WINDOW_FAST_BACKSTOP_MS, QuietWindowBackstop } from './quiet-window';
import { TurnOutputTracker } from './terminal-state';

const answer: AgentEvent = { type: 'text_complete', text: 'Done.' };
const call: AgentEvent = { type: 'tool_start', toolName: 'Bash', toolUseId: 'a', input: {} };
const result: AgentEvent = { type: 'tool_result', toolUseId: 'a', result: '', isError: false };
const end: AgentEvent = { type: 'usage_update', usage: { inputTokens: 1 } };
const request: AgentEvent = { type: 'system_status', status: 'requesting', message: '' };

// The number is how often `onQuiet` must fire. Order decides: `answer, end` closes the first case,
// while `end, answer` in the second gives 0.
test.each<[string, AgentEvent[], number]>([
  ['a final answer', [call, result, answer, end], 1],
  ['an answer that a stop hook still checks', [call, result, end, answer], 0],
  ['an answer that is continued', [answer, request, end], 0],
  ['a request that follows a reported end', [answer, end, request], 0],
  ['an intermediate text', [{ ...answer, isIntermediate: true }, end], 0],
  ['an answer while a tool runs', [call, answer, end], 0],
  ['a tool result that follows an answer', [answer, end, call, result], 0],
])('silence after %s', (_name, events, settledCount) => {
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  const onQuiet = vi.fn();
  const backstop = new QuietWindowBackstop(onQuiet);
  const output = new TurnOutputTracker();
  // Arming clears the window of the event before, so only the tracker's state after the last event
  // counts.
  for (const event of events) {
    output.observe(event);
    backstop.arm(output);
  }
  // Exactly the length of the window, at which a timer is already due.
  vi.advanceTimersByTime(QUIET_WINDOW_FAST_BACKSTOP_MS);
  expect(onQuiet).toHaveBeenCalledTimes(settledCount);
});
