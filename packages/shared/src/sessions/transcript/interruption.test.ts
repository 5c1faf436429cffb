/*
 * Checks when a transcript gets a closing notice because the application ended while work was
 * still open. Each case is a short list of rows put together from the shared pieces below, and the
 * last column says whether a notice is due. The cases cover the three things that keep work open:
 * a missing answer, a background task that has not reported, and a goal that is not met.
 */
import { buildGoalStatusEntry } from '@ostral/core/sessions/goal-commands';
import type { SessionEntry } from '@ostral/core/transcript/session-entry';
import { expect, test } from 'vitest';
import { assistantEntry, userEntry } from '../entries.fixture';
import { withInterruption } from './interruption';

/**
 * The report is spread last, so { met: true } overrides the default.
 */
const goal = (uuid: string, report: object) =>
  buildGoalStatusEntry({ uuid, sessionId: 'sdk', condition: 'Ship it', met: false, ...report })!;
const ask = userEntry('ask', 'Hello');
const answer = assistantEntry('answer', 'Done.');
const receipt = 'Async agent launched successfully. (Internal.)\nagentId: a1 (internal ID)';
const delegation = [
  ask,
  userEntry('launch', [
    { type: 'tool_result', tool_use_id: 'call', content: [{ type: 'text', text: receipt }] },
  ]),
  assistantEntry('wait', 'A helper is at work.'),
];
/**
 * The taskId must equal the id in the receipt, a1, or the task would still count as open.
 */
const report: SessionEntry = {
  type: 'system',
  subtype: 'task_notification',
  uuid: 'report',
  session_id: 'sdk',
  taskId: 'a1',
};
/**
 * Here the receipt is plain text, while the sub-agent's is a list of text parts; both forms must
 * be read.
 */
const command = [
  ask,
  userEntry('start', [
    {
      type: 'tool_result',
      tool_use_id: 'call',
      content: 'Command running in background with ID: a1. Output is',
    },
  ]),
  answer,
];
const setGoal = [goal('set', { sentinel: true }), userEntry('goal', '/goal Ship it'), answer];

test.each<[string, SessionEntry[], boolean]>([
  ['a message without an answer', [ask], true],
  ['an answer', [ask, answer], false],
  ['an answer that a sub-agent was still to add to', delegation, true],
  ['an answer to a sub-agent’s report', [...delegation, report, answer], false],
  ['an answer that a command was still to report to', command, true],
  ['an answer that was still checked against a goal', setGoal, true],
  ['a goal that sent the agent on', [...setGoal, goal('check', { reason: 'Not yet' })], true],
  ['a goal that is met', [...setGoal, goal('met', { met: true })], false],
  ['an answer after a goal was given up', [...setGoal, userEntry('end', '/goal clear'), ask, answer], false],
])('the application ends after %s', (_name, entries, isInterrupted) => {
  const shown = withInterruption(entries, { uuid: 'run', session_id: 'sdk' });
  // Counts added rows only, so which of the two notices was chosen is not checked.
  expect(shown.length - entries.length).toBe(isInterrupted ? 1 : 0);
});
