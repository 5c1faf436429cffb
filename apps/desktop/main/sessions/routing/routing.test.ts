/*
 * Tests routing at two levels. The decide cases call selectMorphModelForTurn with a request that
 * would go to Sonnet, so that each row changes just what should alter the outcome. The later tests
 * run whole turns through a session manager and read from the scripted model which model ids were
 * requested. In both, the router's answer is faked through a BackendFetch.
 */
import type { SessionEntry } from '@ostral/core/transcript/session-entry';
import { setMissingBackendFeatures } from '@ostral/shared/backend/backend-offer';
import { connection } from '@ostral/shared/config/config-folder.fixture';
import { userEntry } from '@ostral/shared/sessions/entries.fixture';
import { toolUse } from '@ostral/testkit/scripted-model';
import { expect, onTestFinished, test, vi } from 'vitest';
import type { BackendFetch } from '../../backend/backend-fetch';
import { eventually, startSessionManager, transcriptOf } from '../session-manager.fixture';
import { type RoutingRequest, selectMorphModelForTurn } from './routing-decision';
import type { RoutingTurnContext } from './routing-signals';

const TO_SONNET = { action: 'route_to_sonnet', difficulty: 'easy', reason: 'classified_easy' };
/**
 * The response is built anew on each call, because the body of a Response can be read only once.
 */
const answering = (data: object) => vi.fn<BackendFetch>(async () => Response.json({ ok: true, data }));

/**
 * A tool result travels in a user entry, so this overrides the message of a plain one with a
 * result marked as an error.
 */
const failedTool: SessionEntry = {
  ...userEntry('r', ''),
  type: 'user',
  parent_tool_use_id: null,
  message: {
    role: 'user',
    content: [{ type: 'tool_result', tool_use_id: 't', content: 'denied', is_error: true }],
  },
};

/**
 * The turn is taken apart from the request so that a case can set one signal and keep the other
 * defaults. Passed as turnContext, it would replace the whole context.
 */
function decide({ turn, ...request }: Partial<RoutingRequest> & { turn?: Partial<RoutingTurnContext> }) {
  return selectMorphModelForTurn({
    enabled: true,
    connection: connection('ostral', { providerType: 'anthropic' }),
    baseModel: { model: 'claude-opus-4-7' },
    backendFetch: answering(TO_SONNET),
    userText: 'Hello',
    attachmentCount: 0,
    modelContextBlockCount: 0,
    isAutomationSession: false,
    isHeartbeatSession: false,
    isSlashInvocation: false,
    turnContext: {
      entries: [],
      pendingUserActionRequests: [],
      backgroundTasks: [],
      activeAuthServerCount: 0,
      pendingBrowserWait: false,
      ...turn,
    },
    ...request,
  });
}

// The first two rows share their text, so the failed tool alone turns an easy turn into an unsafe
// one. The usage rows show pressure at 170,000 of 200,000 tokens, and at 180,000 input tokens with
// no maximum given. The heartbeat row also has an attachment, which pins the order of the two
// checks. The last row's fetch never settles, so the decision has to give up waiting by itself.
test.each<[string, Parameters<typeof decide>[0]]>([
  ['classified_easy', { userText: 'Ask the bank' }],
  ['unsafe_turn_context', { userText: 'Ask the bank', turn: { entries: [failedTool] } }],
  ['unsafe_turn_context', { turn: { pendingUserActionRequests: [{ type: 'browser_wait_for_user' }] } }],
  ['context_pressure', { turn: { usage: { contextInputTokens: 170_000, contextMaxTokens: 200_000 } } }],
  [
    'context_pressure',
    {
      connection: connection('max', { providerType: 'anthropic', authType: 'oauth' }),
      turn: { usage: { inputTokens: 180_000 } },
    },
  ],
  ['heartbeat', { isHeartbeatSession: true, attachmentCount: 1 }],
  ['attachments', { attachmentCount: 1 }],
  ['ineligible_model', { baseModel: { model: 'claude-opus-4-7', advisorModel: 'claude-opus-4-7' } }],
  [
    'ambiguous_route_target',
    {
      connection: connection('own', {
        authType: 'api_key_with_endpoint',
        models: ['claude-opus-4-7', 'claude-opus-4-8'],
      }),
    },
  ],
  ['not_supported_connection', { connection: connection('minimax') }],
  ['backend_error', { backendFetch: answering({ ...TO_SONNET, difficulty: undefined }) }],
  ['backend_error', { backendFetch: () => new Promise(() => {}) }],
])('decides %s (%#)', async (reason, request) => {
  // Only the router's own verdict has the source morph; every other reason in the table leaves the
  // turn on its base model.
  expect(await decide(request)).toMatchObject({
    reason,
    source: reason === 'classified_easy' ? 'morph' : 'base',
  });
});

test('tells the router the message, the signals and the recent rows', async () => {
  const backendFetch = answering(TO_SONNET);
  await decide({
    backendFetch,
    userText: ' ',
    turn: { sessionSummary: 'Two\nlines', entries: [userEntry('u', 'Try it'), failedTool] },
  });
  // The router's prompt is read back from the JSON body of the first request, in the init argument
  // of the fetch.
  const { input } = JSON.parse(String(backendFetch.mock.calls[0]?.[1]?.body));
  // The first section of the prompt is skipped. The rest shows that a blank message is sent as
  // [empty], that the line break in the summary becomes a space, and that the failed tool is
  // counted as well as quoted.
  expect(input.split('\n\n').slice(1)).toEqual([
    'Current user message:\n[empty]',
    'Active task summary:\nTwo lines',
    'Session signals:\ncontext_blocks=0\ncompactions=0\nbrowser_flow=false\nauth_flow=false\nfinancial_flow=false\nrecent_tool_errors=1',
    'Recent conversation and tool activity:\nuser: Try it\n---\ntool_results: count=1 errors=1\ntool_result_snippet: denied',
  ]);
});

test('no message waits for a backend that has no router, until it gets one', async () => {
  // The missing features are state shared beyond this test, so they are reset even when an
  // expectation fails.
  onTestFinished(() => void setMissingBackendFeatures([]));
  setMissingBackendFeatures(['modelRouting']);
  const backendFetch = answering(TO_SONNET);
  expect(await decide({ backendFetch })).toMatchObject({ reason: 'missing_api_key' });
  // The reason alone would not show that no request was made, and a request is what a message
  // would have to wait for.
  expect(backendFetch).not.toHaveBeenCalled();
  setMissingBackendFeatures([]);
  expect(await decide({ backendFetch })).toMatchObject({ reason: 'classified_easy' });
});

/** The real backend, except for the first call of the router. */
async function startWithFirstRouting(first: BackendFetch) {
  const app = await startSessionManager();
  // The given answer serves one call. Later calls of the router fall through to the backend of the
  // fixture.
  const router = vi.fn(app.backendFetch).mockImplementationOnce(first);
  // Requests are sorted by path, so that an unrelated backend call cannot use up the one prepared
  // answer.
  app.manager.connect({
    backendFetch: (path, init) =>
      (String(path).includes('model-router') ? router : app.backendFetch)(path, init),
  });
  return { app, router, session: await app.create() };
}

test('Auto moves one turn to Sonnet and the next back to Opus, with the history kept', async () => {
  const { app, session } = await startWithFirstRouting(answering(TO_SONNET));
  await app.turn(session, 'Easy');
  await app.turn(session, 'Hard');
  expect(app.model.turns.map(({ body }) => body.model)).toEqual(['claude-sonnet-4-6', 'claude-opus-4-7']);
  // The second request still carries the text of the first turn, although another model answered
  // that one.
  expect(app.model.turns[1]?.raw).toContain('Easy');
  // Each user entry records the action taken for its turn, which gives one action per message
  // here.
  expect(
    session.entries.flatMap((entry) => (entry.type === 'user' ? entry.ostral?.modelRouting?.action : [])),
  ).toEqual(['route_to_sonnet', 'use_base']);
});

test('a switch of the model leaves a background task alone', async () => {
  const { app, session } = await startWithFirstRouting(answering(TO_SONNET));
  // The first turn takes two model requests, one that calls the tool and one that says Started,
  // and the second turn takes one. That is why Sonnet is expected twice and Opus once.
  app.model.script(toolUse('Bash', { command: 'sleep 600', run_in_background: true }), 'Started', 'Not yet');
  await app.turn(session, 'Start it');
  await app.turn(session, 'Is it done?');
  // Checked after the Opus turn, so the task has outlived the change of model.
  expect(session.backgroundTasks).toHaveLength(1);
  expect(app.model.turns.map(({ body }) => body.model)).toEqual([
    'claude-sonnet-4-6',
    'claude-sonnet-4-6',
    'claude-opus-4-7',
  ]);
});

test('a message sent "now" while the router is awaited gets its answer', async () => {
  const late = Promise.withResolvers<Response>();
  const { app, router, session } = await startWithFirstRouting(() => late.promise);
  const first = app.manager.sendMessage(session.id, 'Slow');
  // The second message must arrive while the first is still waiting for its decision, so the test
  // goes on only once the router has been asked.
  await eventually(() => expect(router).toHaveBeenCalled());
  await app.manager.sendMessage(session.id, 'Urgent', undefined, undefined, { priority: 'now' });
  // The answer comes late and says Sonnet, yet the expected models below contain Opus alone: the
  // overtaken decision must not reach the model.
  late.resolve(Response.json({ ok: true, data: TO_SONNET }));
  await first;

  expect(await app.settled(1)).toMatchObject({ reason: 'complete' });
  expect(transcriptOf(session).slice(-2)).toEqual(['user: Urgent', 'assistant: Done.']);
  // The engine can have asked for the first message before the second one reached it.
  expect(new Set(app.model.turns.map(({ body }) => body.model))).toEqual(new Set(['claude-opus-4-7']));
});
