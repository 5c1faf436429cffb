/*
 * Checks how chats get through changes to the connection or credential they run on: when an agent
 * is replaced, when it is kept, and what remains in the transcript. The tests run real session
 * code against a scripted model, whose recorded turns show what was asked of it. Most of them
 * follow one pattern: finish or hold a turn, change the connection, then send again and compare
 * the agent or the transcript.
 */
import { getSelectedSessionConnectionSlug } from '@ostral/core/sessions/session-binding';
import {
  addLlmConnection,
  deleteLlmConnection,
  setDefaultLlmConnection,
  updateLlmConnection,
} from '@ostral/shared/config/llm-connections';
import { getCredentialManager } from '@ostral/shared/credentials/manager';
import { startLoopbackServer } from '@ostral/testkit/loopback-server';
import { apiError, stall, text, toolUse } from '@ostral/testkit/scripted-model';
import { expect, onTestFinished, test, vi } from 'vitest';
import { completeAuthenticatedSession } from '../../auth/complete-session';
import { addConnection } from '../../session-runtime/runtime.fixture';
import { startSessionHandlers } from '../rpc/session-rpc.fixture';
import { eventually, startSessionManager, transcriptOf } from '../session-manager.fixture';
import { handleConnectionAuthInterrupted, invalidateAgentsForConnection } from './agent-credentials';

test('a changed connection lets the running turn finish, and the next one gets a new agent', async () => {
  const { open, model, context } = await startSessionHandlers();
  const { session, send } = await open();
  // Holds the first answer back, so that the connection changes while the turn is surely still
  // running.
  const gate = Promise.withResolvers<void>();
  model.script([stall(gate.promise), text('First')], 'Second');
  await send('One');
  await eventually(() => expect(model.turns).toHaveLength(1));
  const { agent } = session;

  invalidateAgentsForConnection(context, getSelectedSessionConnectionSlug(session.connectionBinding)!);
  gate.resolve();
  await eventually(() => expect(session).toMatchObject({ description: 'First', sessionState: 'idle' }));
  // Even after the turn has ended the old agent stays in place. It is the next message that brings
  // the new one.
  expect(session.agent).toBe(agent);

  await send('Two');
  await eventually(() => expect(session.description).toBe('Second'));
  expect(session.agent).not.toBe(agent);
});

test('signing out interrupts a running turn on the managed connection and keeps its conversation', async () => {
  const { open, model, manager } = await startSessionHandlers();
  const { session, send, patches } = await open();
  model.script(stall());
  await send('One');
  // The request has to have reached the model first, or there would be no running turn to
  // interrupt.
  await eventually(() => expect(model.turns).toHaveLength(1));

  await manager.destroyManagedAgents();
  await model.turns[0]?.closed;
  expect(session).toMatchObject({ agent: null, envOverrides: undefined });
  // The agent is gone but the engine's session id remains, which is what ties the chat to its
  // earlier conversation.
  expect(session.runtimeBinding).toHaveProperty('sdkSessionId');
  expect(transcriptOf(session)).toEqual(['user: One', 'ostral_notice: Response interrupted']);
  // By this the row of its task is marked.
  expect(manager.getSessions()).toMatchObject([{ lastMessageRole: 'error' }]);
  expect(patches().findLast(({ kind }) => kind === 'session_state')).toMatchObject({ state: 'idle' });
});

test('a credential that will run out replaces the agent, but not while it has a background task', async () => {
  const { open, model, context } = await startSessionHandlers();
  const { session, send } = await open();
  // Four replies serve three messages: the second message uses up both the tool call and 'Two'.
  model.script('One', toolUse('Bash', { command: 'sleep 600', run_in_background: true }), 'Two', 'Three');
  const ask = async (answer: string) => {
    await send('Go on');
    await eventually(() => expect(session).toMatchObject({ description: answer, sessionState: 'idle' }));
    // Set after each answer, so every following message finds a credential with at most a minute
    // left.
    session.agentCredentialSnapshot!.expiresAt = Date.now() + 60_000;
    return session.agent;
  };

  // Nothing runs in the background after 'One', so the second message gets a new agent. That turn
  // starts the long sleep, and the third message therefore keeps its agent although the credential
  // is just as close to its end.
  const first = await ask('One');
  const second = await ask('Two');
  expect(second).not.toBe(first);
  expect(await ask('Three')).toBe(second);
  // In another chat.
  handleConnectionAuthInterrupted(context, getSelectedSessionConnectionSlug(session.connectionBinding)!);
  expect(session.agent).toBe(second);
  expect(session.backgroundTasks).toHaveLength(1);
});

test('a chat goes on with the next token after its own was refused, and after a new sign-in', async () => {
  const { manager, model, backend, backendFetch, create, turn } = await startSessionManager();
  const { tokens, db } = backend.context;
  const session = await create();
  await turn(session, 'One');
  const verify = tokens.verify.bind(tokens);
  // Refuses just the access token that the backend fixture holds and leaves the others to the real
  // check. The bind is needed because the original method is called on its own here.
  tokens.verify = async (token) => token !== backend.tokens.access_token && verify(token);
  // This turn is the one that fails, as the error row in the transcript below shows. The third
  // then works without any new sign-in.
  await turn(session, 'Two');
  model.script('With a new token');
  await turn(session, 'Three');

  // The stored sign-ins go before the new pair is issued, so the fourth turn tests the new pair
  // and not what was there before.
  db.run('DELETE FROM sign_ins');
  const { access_token: accessToken, refresh_token: refreshToken } = await tokens.issue(backend.account);
  await completeAuthenticatedSession(
    {
      authProvider: manager.context.services.authProvider!,
      backendFetch,
      sessionManager: manager,
      workspaceContextController: { reconcileInvalidWindowContexts() {} },
      broadcastInvalidation() {},
    },
    { accessToken, refreshToken, email: backend.account.email, authMethod: 'web_handoff' },
  );
  model.script('After a new sign-in');
  await turn(session, 'Four');
  expect(transcriptOf(session)).toEqual([
    'user: One',
    'assistant: Done.',
    'user: Two',
    expect.stringMatching(/^ostral_error/),
    'user: Three',
    'assistant: With a new token',
    'user: Four',
    'assistant: After a new sign-in',
  ]);
});

test('a key that a gateway refuses ends the turn at once, and a new key goes on with the chat', async () => {
  const { manager, model, create, turn } = await startSessionManager();
  // Takes the variable out of the environment for this test, so a retry limit set there cannot be
  // what ends the turn.
  vi.stubEnv('CLAUDE_CODE_MAX_RETRIES', undefined);
  const slug = 'gateway';
  addLlmConnection({
    slug,
    name: 'Gateway',
    providerType: 'anthropic_compat',
    authType: 'api_key_with_endpoint',
    baseUrl: model.url,
    defaultModel: 'claude-sonnet-4-6',
  });
  const session = await create({ llmConnection: slug });
  const useKey = (key: string) => getCredentialManager().setLlmApiKey(slug, key);
  // Undefined lets the scripted model answer as usual. Other keys get a 401 whose header asks for
  // a retry, and the turn has to end all the same.
  model.intercept(({ headers }) =>
    headers.authorization === 'Bearer good'
      ? undefined
      : // Gateways leave the header out, which has the same effect.
        apiError(401, 'authentication_error', 'No such key', { 'x-should-retry': 'true' }),
  );

  await useKey('good');
  await turn(session, 'One');
  await useKey('revoked');
  // The live agent was made with the good key, so it has to be replaced for the revoked one to be
  // used.
  invalidateAgentsForConnection(manager.context, slug);
  expect(await turn(session, 'Two')).toMatchObject({ reason: 'error' });
  // No invalidation follows this time: after the refusal, the chat has to pick up the new key by
  // itself.
  await useKey('good');
  await turn(session, 'Three');
  // No window draws the engine's own record of its attempts.
  expect(transcriptOf(session).filter((row) => row !== 'api_error')).toEqual([
    'user: One',
    'assistant: Done.',
    'user: Two',
    expect.stringContaining('API key was rejected'),
    'user: Three',
    'assistant: Done.',
  ]);
});

test('a turn ends within seconds where nothing answers, and the retry goes on once the line is back', async () => {
  const { manager, model, create, turn, settled } = await startSessionManager();
  vi.stubEnv('CLAUDE_CODE_MAX_RETRIES', undefined);
  // The server takes the connection and then drops it without an answer, which the turn reports as
  // a network error.
  const deadLine = await startLoopbackServer((_, response) => response.destroy());
  onTestFinished(() => deadLine.close());
  await addConnection('own', { baseUrl: deadLine.url }, 'key');
  const session = await create({ llmConnection: 'own' });
  expect(await turn(session, 'One')).toMatchObject({ errorCode: 'network_error' });

  updateLlmConnection('own', { baseUrl: model.url });
  // Makes the retry run on a new agent with the changed address.
  invalidateAgentsForConnection(manager.context, 'own');
  await manager.retryLastMessage(session.id);
  expect(await settled(2)).toMatchObject({ reason: 'complete' });
  // One user row and no ostral_error: the retry repeats the message without adding it again, and
  // the failure's row is gone.
  expect(transcriptOf(session).filter((row) => row !== 'api_error')).toEqual([
    'user: One',
    'assistant: Done.',
  ]);
});

test('the chats of a deleted connection go on with the default one and its model, also one that has not begun', async () => {
  const { manager, model, create, turn } = await startSessionManager();
  await addConnection('own', { baseUrl: model.url, defaultModel: 'own-1', models: ['own-1'] }, 'key');
  // Set before the chats are made, so both begin on this connection without naming it.
  setDefaultLlmConnection('own');
  const [begun, blank] = [await create(), await create()];
  await turn(begun, 'One');
  manager.leaveConnection('own');
  deleteLlmConnection('own');
  // One after the other, so the order of the recorded requests is fixed.
  for (const session of [begun, blank]) await turn(session, 'Two');
  const onDefault = expect.stringContaining('claude');
  // The first request is the begun chat's 'One' on its own model. The other two are the 'Two' of
  // each chat, both on the default connection's model.
  expect(model.turns.map(({ body }) => body.model)).toEqual(['own-1', onDefault, onDefault]);
});
