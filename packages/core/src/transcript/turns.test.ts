import { expect, test } from 'vitest';
import type { SessionEntry } from './session-entry';
import { findRetryableTurn, readTurns } from './turns';

const assistant = (stopReason: string | null, block: object) => ({
  type: 'assistant',
  message: { content: [block], stop_reason: stopReason },
});

const ROWS = {
  ask: { type: 'user', message: { content: 'Hello' } },
  result: { type: 'user', message: { content: [{ type: 'tool_result' }] } },
  think: assistant('end_turn', { type: 'thinking' }),
  call: assistant('tool_use', { type: 'tool_use' }),
  partial: assistant(null, { type: 'text', text: 'Once upon' }),
  answer: assistant('end_turn', { type: 'text', text: 'Done.' }),
  nested: { ...assistant('end_turn', { type: 'text', text: 'Found it.' }), parent_tool_use_id: 'call' },
  card: { type: 'system', subtype: 'action_card_resolution' },
  report: { type: 'system', subtype: 'task_notification' },
  error: { type: 'system', subtype: 'ostral_error' },
  stop: { type: 'system', subtype: 'ostral_notice', actions: [{ action: 'retry' }] },
  notice: { type: 'system', subtype: 'ostral_notice' },
};

function entriesOf(script: string): SessionEntry[] {
  return script.split(' ').map((uuid, index) => {
    // Each row is a copy, since the same kind may come twice.
    const row = { uuid, ...structuredClone(ROWS[uuid as keyof typeof ROWS]) } as unknown as SessionEntry;
    if (row.type === 'assistant') row.message.id = `${index}`;
    return row;
  });
}

/** One line for each turn, such as "ask: answer" or "card: error". */
function outline(script: string, isRunning?: boolean): string[] {
  return readTurns(entriesOf(script), isRunning).map(({ message, events, answer, setback }) => {
    const cause = message?.uuid ?? events.map(({ uuid }) => uuid).join('+');
    return `${cause}: ${(setback ?? answer)?.uuid ?? 'open'}`;
  });
}

test.each([
  ['ask call result think answer notice', ['ask: answer']],
  ['ask answer ask partial stop ask call error', ['ask: answer', 'ask: stop', 'ask: error']],
  // Words of a sub-agent answer nobody, and work after the closing words reopens the turn.
  ['ask call nested', ['ask: open']],
  ['ask answer call', ['ask: open']],
  // What happened while the agent worked wakes it once it has finished.
  ['ask answer card answer', ['ask: answer', 'card: answer']],
  ['ask call card report result answer error', ['ask: answer', 'card+report: error']],
  ['ask stop card error', ['ask: stop', 'card: error']],
  // An event that wakes nobody waits for the next message.
  ['ask error card notice', ['ask: error']],
  ['ask answer card ask error', ['ask: answer', 'ask: error']],
])('the turns of "%s"', (script, expected) => {
  expect(outline(script)).toEqual(expected);
});

test('a woken agent has begun its turn before it has shown anything', () => {
  expect(outline('ask answer card', true)).toEqual(['ask: answer', 'card: open']);
  expect(outline('ask call card', true)).toEqual(['ask: open']);
});

test.each([
  ['ask error notice', 'error'],
  ['ask answer card stop', 'stop'],
  ['ask error ask answer', undefined],
  // What failed after the answer was something else, such as a message that was refused.
  ['ask answer error', undefined],
  ['ask answer report error', 'error'],
  ['error', undefined],
])('the setback that a retry makes up for after "%s"', (script, setback) => {
  expect(findRetryableTurn(entriesOf(script))?.setback?.uuid).toBe(setback);
});
