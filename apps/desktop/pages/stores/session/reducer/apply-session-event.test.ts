/*
 * Replays short event sequences through the reducer and checks the resulting record, its runtime
 * and the effects in order. The builders above the tests make minimal entries and patches for
 * session `a`, and `play` folds them one after another from a freshly normalized record, so what a
 * test expects depends on the order of its events as well as on their content.
 */
import type { SessionEvent, SessionUpdatePatch } from '@ostral/core/sessions/session-event';
import type { ContentBlock } from '@ostral/core/transcript/content-block';
import type { SessionEntry } from '@ostral/core/transcript/session-entry';
import { expect, test } from 'vitest';
import { sessionRecord } from '../../main-process.fixture';
import { applySessionEvent, type SessionSideEffect } from './apply-session-event';
import { normalizeSession } from './client-session';

/**
 * Entries built from this share the uuid `u` unless a test passes another, and that is also the
 * uuid the first test streams to.
 */
const base = { uuid: 'u', session_id: 'a', parent_tool_use_id: null };
const row = (entry: SessionEntry) => ({ type: 'transcript_entry', sessionId: 'a', entry }) as const;
const update = (patch: SessionUpdatePatch): SessionEvent => ({
  type: 'ostral_update',
  sessionId: 'a',
  patch,
});
const user = (content: string | ContentBlock[]) =>
  row({ ...base, type: 'user', message: { role: 'user', content } });
const turn = (state: string) => update({ kind: 'session_state', state });
const usage = { input_tokens: 0, output_tokens: 0 };
const assistant = (block: ContentBlock, uuid = 'u') =>
  row({
    ...base,
    uuid,
    type: 'assistant',
    message: {
      id: 'm',
      type: 'message',
      role: 'assistant',
      model: '',
      content: [block],
      stop_sequence: null,
      usage,
    },
  });

/**
 * Each event is applied to the record the previous one returned, and the effects pile up in the
 * order they arose. A transition such as running to idle therefore needs both events in the
 * sequence.
 */
function play(...events: SessionEvent[]) {
  let session = normalizeSession(sessionRecord('a', { label: 'work', name: 'Chat' }));
  const effects: SessionSideEffect[] = [];
  for (const event of events) {
    const { nextSession, sideEffects } = applySessionEvent(session, event);
    session = nextSession;
    effects.push(...sideEffects);
  }
  return { session, runtime: session.runtime, effects };
}

test('streaming text ends with the entry that takes its place, with the turn, or when its reply is written anew', () => {
  const delta: SessionEvent = { type: 'text_delta', sessionId: 'a', targetUuid: 'u', delta: 'Hi' };
  const text = { type: 'text', text: 'Hi' } as const;
  // An entry that names nothing to replace leaves the stream alone, even though its text is the
  // same.
  expect(play(delta, assistant(text, 'other')).runtime.streaming?.text).toBe('Hi');
  // No entry has the uuid `u` yet, so the replacement is appended, which gives the length of 1,
  // while its match with the stream's target still ends the stream.
  const complete = play(delta, { ...assistant(text, 'own'), replaces: 'u' });
  expect([complete.runtime.streaming, complete.session.entries.length]).toEqual([null, 1]);
  expect(play(delta, turn('idle')).runtime.streaming).toBeNull();
  // A delta for another target starts from nothing, and an empty text is stored as null.
  expect(play(delta, { ...delta, targetUuid: 'v', delta: '' }).runtime.streaming).toBeNull();
});

test('null clears a field and absence keeps it', () => {
  const { session } = play(update({ kind: 'metadata_basics', patch: { label: null } }));
  expect([session.label, session.name]).toEqual([undefined, 'Chat']);
});

test('an outage outlasts the turn that it broke, and ends with one that works', () => {
  const error = row({
    ...base,
    type: 'system',
    subtype: 'ostral_error',
    message: '',
    errorCode: 'provider_error',
  });
  // The error switches the outage on. The first idle finds that error as the last entry and says
  // nothing; the second finds the user's message there and switches the outage off.
  const { effects } = play(
    turn('running'),
    error,
    turn('idle'),
    user('Again'),
    turn('running'),
    turn('idle'),
  );
  expect(effects).toEqual([true, false].map((active) => ({ type: 'set_api_outage', active })));
});

test('a background call is a task from its start, which the user may have to allow, to its real result', () => {
  const call = assistant({ type: 'tool_use', id: 'c', name: 'Bash', input: { run_in_background: true } });
  const task = {
    id: 'b1',
    sourceCallId: 'c',
    toolUseId: 'c',
    type: 'shell',
    startTime: 1,
    elapsedSeconds: 0,
  } as const;
  const started = update({ kind: 'background_task_upserted', task });
  const result = (content: string) => user([{ type: 'tool_result', tool_use_id: 'c', content }]);
  const receipt = result('Command running in background with ID: b1');
  // The call by itself adds no task; that takes the upsert patch.
  expect(play(call).runtime.backgroundTasks).toEqual([]);
  // The receipt is a tool result for the same call, but it does not end the task, whereas the
  // plain result below does.
  expect(play(call, started, receipt).runtime.backgroundTasks).toEqual([task]);
  expect(play(call, started, result('done')).runtime.backgroundTasks).toEqual([]);
});

test('a goal runs from its command to its completion or its clearing', () => {
  const status = (goalKind: 'check' | 'complete') =>
    row({ ...base, type: 'system', subtype: 'goal_status', goalKind, condition: 'ship it' });
  const goal = user('/goal ship it');
  // The three entries are the one made from the command, the check and the completion, which share
  // one condition.
  expect(play(goal, status('check'), status('complete')).runtime.goalProjection).toMatchObject({
    currentGoal: null,
    timeline: { state: 'complete', entries: { length: 3 } },
  });
  expect(play(goal, user('/goal CLEAR')).runtime.goalProjection.timeline).toBeNull();
  // Neither a longer word that begins like the command nor the command without a condition starts
  // a goal.
  expect(play(user('/goals x'), user('/goal')).runtime.goalProjection.timeline).toBeNull();
});
