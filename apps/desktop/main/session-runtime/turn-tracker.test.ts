/*
 * Checks which events the tracker passes to a mocked `track`, for a turn that completes and for
 * one that fails.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { track } from '../analytics/analytics';
import { TurnTracker } from './turn-tracker';

vi.mock('../analytics/analytics');
beforeEach(() => void vi.mocked(track).mockClear());

const newTracker = () =>
  new TurnTracker({
    sessionId: 's',
    workspaceId: 'w',
    sourceSlugToProvider: { 'gmail-2': 'google' },
    model: null,
    monotonic: () => 0,
  });

test('counts a streamed call once, and names a skill once its input is known', () => {
  const tracker = newTracker();
  // All three starts share one id. The first has no input and reports nothing, the second reports
  // 'triage', and the third finds the call already reported.
  for (const input of [{}, { skill: 'triage' }, { skill: 'triage' }])
    tracker.handleEvent({ type: 'tool_start', toolName: 'Skill', toolUseId: '1', input });
  // Only gmail-2 has a provider in the config, so the call to `mine` raises the count but adds no
  // app.
  for (const toolName of ['mcp__gmail-2__list', 'mcp__mine__list'])
    tracker.handleEvent({ type: 'tool_start', toolName, toolUseId: toolName, input: {} });
  tracker.handleEvent({ type: 'tool_result', toolUseId: '1', result: '', isError: true });
  tracker.emitTurnCompleted({ inputTokens: 3, outputTokens: 4 }, true);

  expect(vi.mocked(track).mock.calls).toMatchObject([
    ['desktop_skill_invoked', { skill_slug: 'triage' }],
    [
      'desktop_chat_turn_completed',
      {
        model_id: 'default',
        total_tokens: 7,
        tool_call_count: 3,
        tool_kinds: { skill: 1, mcp: 2 },
        had_tool_error: true,
        source_providers_used: ['google'],
        source_apps_used: ['gmail-2'],
      },
    ],
  ]);
});

test('a failed turn is not also reported as completed', () => {
  const tracker = newTracker();
  tracker.failTurn(new RangeError('no'), false);
  tracker.emitTurnCompleted(undefined, false);
  // The arrays must match in length, so a completed event after the failure would break this
  // expectation.
  expect(vi.mocked(track).mock.calls).toMatchObject([
    ['desktop_chat_turn_failed', { error_code: 'RangeError' }],
  ]);
});
