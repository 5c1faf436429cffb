/*
 * Checks the testControl calls, which put the application into a given state without going through
 * its interface, and the smoke launches, which end by themselves with an exit code and a sentinel
 * file. Calls go through a BridgeClient bound to a page, so a window has to be open first. The
 * controls work in launches that have E2E_TEST_SECRET in their environment and refuse in the one
 * without it. The first test is a single chain: the workspace from the sign-in and the installed
 * session are used by the later steps, until the reset removes that session.
 */
import { randomUUID } from 'node:crypto';
import { existsSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { BridgeClient } from '@ostral/testkit/app-driver/bridge-client';
import { SCRIPTED_API_KEY } from '@ostral/testkit/scripted-model';
import { conversation, startChat } from './chat-steps';
import { expect, test } from './fixtures';

test('the controls sign in, install a session, seed it and the backend, and reset', async ({ driver }) => {
  const page = await driver
    .launch({ env: { E2E_TEST_SECRET: randomUUID(), OSTRAL_TASKS_ALPHA: '1' } })
    .window();
  const client = new BridgeClient(page);
  await client.resource('sessions', 'list', {});
  const workspaceId = (await client.rpc('testControl.seedManagedAuth', { runId: 'run' })).workspaces[0]!.id;

  // The session has two ids: its own, used in all later calls, and the one that ties its header to
  // the transcript rows.
  const [sessionId, sdkSessionId] = ['fixture', randomUUID()];
  const message = { role: 'user', content: 'Hello from disk' };
  // The message is only in the transcript and messages is empty, so the entry found below must
  // have been read from the transcript.
  const { sessionPath } = await client.rpc('testControl.installSessionFixture', {
    runId: 'run',
    workspaceId,
    fixture: {
      sessionId,
      header: { sdkSessionId, name: 'Installed' },
      messages: [],
      sdkTranscriptRows: [
        { type: 'user', uuid: randomUUID(), parentUuid: null, sessionId: sdkSessionId, message },
      ],
    },
  });
  // A function, so that each use fetches the session as it is at that moment, up to the null after
  // the reset.
  const session = () => client.resource('sessions', 'get', { sessionId });
  expect(await session()).toMatchObject({ name: 'Installed', entries: [{ message }] });

  const { requestId = '' } = await client.rpc('testControl.seedSessionRuntime', {
    sessionId,
    kind: 'ask_user_question',
  });
  // Answered before the other kinds are seeded, so this question is no longer waiting when the
  // pending entries are counted.
  expect(
    await client.rpc('session.respondToUserInput', { sessionId, requestId, response: { answers: {} } }),
  ).toBe(true);
  for (const kind of ['background_shell', 'pending_inputs', 'anchored_auth_request'] as const)
    await client.rpc('testControl.seedSessionRuntime', { sessionId, kind });
  // Arrays must match in length even in toMatchObject, so [{}] asks for exactly one entry,
  // whatever its fields.
  expect((await session())?.runtime).toMatchObject({
    backgroundTasks: [{}],
    pendingInputs: [{}],
    pendingAuthRequests: [{}],
  });

  await client.rpc('testControl.seedTask', { workspaceId, title: 'Seeded', status: 'suggested' });
  const [task] = await client.resource('tasks', 'list', { workspaceId });
  // This also fails when the list is empty, which makes the non-null assertion on the next call
  // sound.
  expect(task).toMatchObject({ title: 'Seeded', status: 'suggested' });
  expect(await client.rpc('testControl.attachTaskSession', { taskId: task!.id, sessionId })).toMatchObject({
    sessionId,
  });
  await client.rpc('testControl.seedReviewItem', { workspaceId, title: 'Look', body: 'At this' });
  const card = { workspaceId, sessionId, kind: 'gmail_send', params: {} };
  expect((await client.rpc('testControl.seedActionCard', card)).id).toMatch(/^actc_/);
  const invitees = [{ email: 'grace@example.com', status: 'pending' as const }];
  await client.rpc('testControl.seedReferrals', { invitees });
  expect(await client.rpc('referrals.getInvites', undefined)).toEqual({ invites: invitees });

  // The mock handler has to be in place before the poll is forced, so that the install is counted
  // there. The signals describe an idle machine: locked, up for 9000 seconds or two and a half
  // hours, and with no agent busy.
  await client.rpc('testControl.setMockInstallHandler', { enabled: true });
  await client.rpc('testControl.setMockIdleSignals', {
    systemIdleState: 'locked',
    appUptimeSeconds: 9000,
    agentsBusy: false,
  });
  await client.rpc('testControl.setUpdateInfo', {
    available: true,
    currentVersion: '1.0.0',
    latestVersion: '2.0.0',
    downloadState: 'ready',
    downloadProgress: 100,
  });
  // The version is the one just reported as ready to install.
  await client.rpc('testControl.scheduleIdleInstall', { version: '2.0.0' });
  // Runs the check at once instead of waiting for its timer. Afterwards the schedule must be
  // cleared and the handler called once.
  await client.rpc('testControl.forceIdleInstallPoll', undefined);
  expect(await client.rpc('testControl.getIdleInstallState', undefined)).toEqual({
    scheduled: null,
    installCallCount: 1,
  });

  expect((await client.rpc('testControl.exerciseChromeBootstrap', { workspaceId })).sessionIds).toHaveLength(
    2,
  );
  // The reset names only the installed session, not the two ids returned just above.
  expect(await client.rpc('testControl.resetState', {})).toEqual({ removedSessions: [sessionId] });
  expect([existsSync(sessionPath), await session()]).toEqual([false, null]);
});

test.describe('with the secret', () => {
  test.use({ appEnv: { E2E_TEST_SECRET: randomUUID() } });

  test('an armed outage fails one turn only, and a failed refresh signs out', async ({ signedIn, model }) => {
    const { page } = signedIn;
    const client = new BridgeClient(page);
    // The failure is injected without using up the scripted reply, so the one reply below is still
    // there for the retry.
    await client.rpc('testControl.setScenario', { runId: 'run', kind: 'api_outage_529' });
    model.script('Back again');
    await startChat(page, 'Hello');
    await expect(conversation(page)).toContainText('Injected E2E API outage (529)');
    await conversation(page).getByRole('button', { name: 'Retry' }).click();
    await expect(conversation(page)).toContainText('Back again');

    // Armed before the expiry, so that the first call needing a fresh sign-in meets the failing
    // refresh. That call is rejected and the window returns to the sign-in page.
    await client.rpc('testControl.setScenario', { runId: 'run', kind: 'refresh_fails_terminally' });
    await client.rpc('testControl.expireManagedAuth', undefined);
    await expect(client.rpc('referrals.getInvites', undefined)).rejects.toThrow();
    await expect(page.getByRole('button', { name: 'Sign in with browser' })).toBeVisible();
    // Nothing is left to expire, which shows that the stored sign-in is gone.
    expect(await client.rpc('testControl.expireManagedAuth', undefined)).toEqual({ expired: false });
  });
});

test('the start-up smoke writes its sentinel once a page has mounted, and quits', async ({ driver }) => {
  const sentinel = join(driver.home, 'sentinel');
  const args = ['--ostral-smoke-quit-after-init', `--ostral-smoke-sentinel-file=${sentinel}`];
  // The file is read only after the process has exited, so its content is final.
  expect(await driver.launch({ args }).exited).toBe(0);
  expect(readFileSync(sentinel, 'utf8')).toBe('initialized\n');
});

test('without the secret the controls refuse, and the agent smoke passes and quits', async ({
  driver,
  app,
  page,
  model,
}) => {
  const client = new BridgeClient(page);
  await expect(client.rpc('testControl.appReset', undefined)).rejects.toThrow('only available in dev');

  const [slug, defaultModel] = ['anthropic-api', 'claude-sonnet-4-6'];
  // Stored by this run and used by the smoke launch below, which is how that launch reaches the
  // scripted model.
  await client.rpc('llm.setup', {
    slug,
    credential: SCRIPTED_API_KEY,
    baseUrl: model.url,
    defaultModel,
    models: [defaultModel],
  });
  await client.rpc('llm.setDefault', { slug });
  // A launch beside a running instance would hand over to it and exit, so this one has to end
  // first.
  await app.quit();

  // The padding and capitals differ from the "ok\n" expected in the sentinel, so the reply cannot
  // simply be copied there.
  model.intercept(() => ' OK\n');
  const sentinel = join(driver.home, 'sentinel');
  const smoke = driver.launch({
    args: ['--ostral-smoke-agent-prompt=Say OK', `--ostral-smoke-agent-sentinel-file=${sentinel}`],
    env: { OSTRAL_SMOKE_AGENT_API_KEY: 'smoke-key' },
  });
  expect(await smoke.exited).toBe(0);
  expect(readFileSync(sentinel, 'utf8')).toBe('ok\n');
  // The key from the environment must win over the one stored by llm.setup.
  expect(model.requests.at(-1)?.headers['x-api-key']).toBe('smoke-key');
});
