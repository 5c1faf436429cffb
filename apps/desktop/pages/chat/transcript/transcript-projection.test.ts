/*
 * Checks how session entries become the ordered, keyed items of the transcript. Most tests reduce
 * a projection to an outline of short strings, so one comparison covers order, grouping, keys and
 * tool status together. The later ones compare two projections of nearly the same entries, because
 * views keep their state only while keys and chunks hold still. `isWaitingForTask` is tested
 * directly on entries, without a projection.
 */
import type { ContentBlock } from '@ostral/core/transcript/content-block';
import type { SessionEntry } from '@ostral/core/transcript/session-entry';
import { expect, test } from 'vitest';
import { chunkItems } from './chunk-items';
import { isWaitingForTask } from './entry-rules';
import { isSameItem } from './is-same-item';
import { assistant, call, result, system, text, user } from './transcript.fixture';
import { buildTranscriptProjection } from './transcript-projection';

/**
 * Turns a tool group into `id=status` pairs in one string, so `t=done v=error` is one group of two
 * rows, while two strings would be two groups. Other items appear by key, with ` end` after an
 * answer that closes its turn.
 */
function outline(
  entries: SessionEntry[],
  options: Partial<Parameters<typeof buildTranscriptProjection>[0]> = {},
): string[] {
  return buildTranscriptProjection({ entries, ...options }).renderItems.map((item) => {
    if (item.kind === 'tool-group')
      return item.rows.map((row) => `${row.sourceCallId}=${row.status}`).join(' ');
    if (item.kind === 'awaiting-model-output') return 'thinking';
    return item.kind === 'assistant' && item.isTurnEnd ? `${item.key} end` : item.key;
  });
}

const ask = user('u', 'Go');
const thought: ContentBlock = { type: 'thinking', thinking: 'Hm' };
const receipt = user('r', [result('t', 'Command running in background with ID: b1')]);

// Nothing runs in these cases, so a call without a result reads as done. Reply keys count from the
// last tool row: in the first case `x` has no call before it and gets `start:reply:0`, then `t`
// becomes the anchor and `y` gets `t:tool:reply:0`. In the case with three thoughts between calls,
// those before `v` and `w` merge into `think-t` ahead of the group, whereas the last one has no
// call after it and stays behind.
test.each<[string, SessionEntry[], string[]]>([
  [
    'text is cut around calls',
    [assistant('a', text('x'), call('t'), text('y'))],
    ['start:reply:0', 't=done', 't:tool:reply:0 end'],
  ],
  [
    'an entry that ends in a call closes no turn',
    [assistant('a', text('x'), call('t'))],
    ['start:reply:0', 't=done'],
  ],
  [
    'bookkeeping and blank text do not split a group',
    [
      assistant('a', call('t')),
      system('s', 'task_progress', {}),
      assistant('b', text(' '), call('v')),
      user('r', [{ ...result('v'), is_error: true }]),
    ],
    ['t=done v=error'],
  ],
  [
    'what the agent thought between calls goes ahead of their group',
    [
      ask,
      ...['t', 'v', 'w'].flatMap((id) => [assistant(`think-${id}`, thought), assistant(id, call(id))]),
      assistant('think', thought),
      assistant('a', text('x')),
    ],
    ['u:user:0', 'think-t:assistant:0', 't=done v=done w=done', 'think:assistant:0', 'w:tool:reply:0 end'],
  ],
  [
    'a result without its call stands where it arrived',
    [user('r', [text('x'), result('t'), text('y')])],
    ['r:user:0', 't=done', 'r:user:1'],
  ],
  [
    'added context is not shown',
    [
      user('a', 'x', { isSynthetic: true }),
      user('b', 'x', { ostral: { internal: true } }),
      user('c', 'x', { parent_tool_use_id: 't' }),
    ],
    [],
  ],
  [
    'a question that cannot be read makes no row',
    [assistant('a', call('t', 'AskUserQuestion')), user('r', [result('t')])],
    [],
  ],
])('%s', (_name, entries, expected) => {
  expect(outline(entries)).toEqual(expected);
});

// The receipt is a result, yet the row's status follows the list of background tasks: listed means
// backgrounded, unlisted means done.
test('a background call spins only while its task is listed, whether or not an end was written', () => {
  const entries = [assistant('a', call('t')), receipt];
  expect(outline(entries, { backgroundTasks: [{ sourceCallId: 't' }] })).toEqual(['t=backgrounded']);
  expect(outline(entries)).toEqual(['t=done']);
});

// The sign is the indicator, the streamed reply or a running row. Two at once would be noise, and
// none would look like a hang.
test('a running turn shows exactly one sign of life', () => {
  const running = { isRunning: true };
  expect(outline([ask], running)).toEqual(['u:user:0', 'thinking']);
  expect(outline([ask], { ...running, isStreaming: true })).toEqual(['u:user:0', 'start:reply:0']);
  expect(outline([assistant('a', call('t'))], running)).toEqual(['t=running']);
  // With its result in, the row no longer shows work, so the indicator takes over.
  expect(outline([assistant('a', call('t')), user('r', [result('t')])], running)).toEqual([
    't=done',
    'thinking',
  ]);
  // The call of a turn that was stopped does not come back to life with the next one, but one that is steered goes on.
  const stop = system('s', 'ostral_notice', {
    level: 'info',
    message: 'Response interrupted',
    actions: [{ key: 'r', label: 'Retry', action: 'retry' }],
  });
  // Only the first item is compared from here on, since the status of `t` is the point and what
  // follows it may vary.
  expect(outline([assistant('a', call('t')), stop, ask], running)[0]).toBe('t=done');
  expect(outline([assistant('a', call('t')), ask], running)[0]).toBe('t=running');
  // The parent id marks this text as a sub-agent's. It does not show that the main agent has moved
  // on, so `t` keeps running, unlike after the main agent's own text below.
  const helper = { ...assistant('h', text('x')), parent_tool_use_id: 't' };
  expect(outline([assistant('a', call('t')), ask, helper, user('again', 'y')], running)[0]).toBe('t=running');
  expect(outline([assistant('a', call('t')), ask, assistant('b', text('x'))], running)[0]).toBe('t=done');
  // An agent that was woken after its answer is at work again.
  const answer = assistant('a', text('Sent?'));
  answer.message.stop_reason = 'end_turn';
  const sent = system('c', 'awaited_reply_resolution', {
    action_card_id: 'c',
    action_kind: 'email',
    outcome: 'timeout',
  });
  // A finished answer is the last item even though the session still counts as running. The entry
  // written after it is what brings the indicator back.
  expect(outline([ask, answer], running).at(-1)).toBe('start:reply:0 end');
  expect(outline([ask, answer, sent], running).at(-1)).toBe('thinking');
});

test('only a command or a sub-agent that holds the agent up can go on in the background', () => {
  // `t` is left open and `u` has its result, so the wait rests on the `Agent` call alone.
  const both = [assistant('a', call('t', 'Agent')), assistant('b', call('u')), user('r', [result('u')])];
  expect(isWaitingForTask(both)).toBe(true);
  expect(isWaitingForTask([...both, user('s', [result('t')])])).toBe(false);
  expect(isWaitingForTask([ask, assistant('a', call('t', 'Read'))])).toBe(false);
});

test('a sign-in request follows its call, and is left out without one', () => {
  const stateRenderingItems = ['t', 'gone'].map((sourceCallId) => ({
    kind: 'auth-request' as const,
    sourceCallId,
  }));
  // The request for `gone` names a call that is in no entry, so it yields no item.
  expect(outline([assistant('a', call('t')), user('r', [result('t')])], { stateRenderingItems })).toEqual([
    't=done',
    't:state-rendering:auth-request',
  ]);
});

test('a new entry changes only the items it touches', () => {
  const entries = [ask, assistant('a', text('x'), call('t'))];
  const before = buildTranscriptProjection({ entries }).renderItems;
  const after = buildTranscriptProjection({ entries: [...entries, user('r', [result('t')])] }).renderItems;
  // Items are compared by position, so an inserted or missing one fails as well. The call reads as
  // done both times, and the third item differs because its row now has a result.
  expect(before.map((item, index) => after[index] && isSameItem(item, after[index]))).toEqual([
    true,
    true,
    false,
  ]);
});

test('thoughts that come in at the end of a turn leave every other item in its chunk', () => {
  const live = Array.from({ length: 25 }, (_, index) => user(`u${index}`, 'Go'));
  // A thought goes before every message, which doubles the entries from 25 to 50. Chunk borders
  // that counted thoughts would fall elsewhere.
  const stored = live.flatMap((entry) => [assistant(`think-${entry.uuid}`, thought), entry]);
  const chunksOf = (entries: SessionEntry[]) =>
    chunkItems(buildTranscriptProjection({ entries }).renderItems).map(({ items }) =>
      items.flatMap(({ kind, key }) => (kind === 'user' ? key : [])),
    );
  expect(chunksOf(stored)).toEqual(chunksOf(live));
});

test('the rows of a sub-agent leave every reply in its place, as they come and as they go', () => {
  const nested = ['v', 'w'].map((id) => ({ ...assistant(id, text('x'), call(id)), parent_tool_use_id: 't' }));
  const [before, after] = [[], nested].map((rows) => {
    const entries = [ask, assistant('a', text('x'), call('t')), ...rows];
    return buildTranscriptProjection({ entries, isRunning: true, isStreaming: true }).renderItems;
  });
  // The last item is the streamed reply, keyed `t:tool:reply:0` both times. If nested calls moved
  // the anchor, it would become `w:tool:reply:0` and the view would be mounted anew in mid-stream.
  expect(after?.at(-1)).toEqual(before?.at(-1));
});
