/*
 * Checks the send policy together with the step that turns it into tool servers, so the
 * expectations concern the channels that an engine would receive. The materialize helper composes
 * a policy and passes it on with the same session and services, and connect lists the keys of the
 * resulting servers. The first test varies services, gates, turn kind and apps. The second follows
 * one server across two turns.
 */
import { createSdkMcpServer } from '@ostral/claude-agent-sdk/tools';
import { setMissingBackendFeatures } from '@ostral/shared/backend/backend-offer';
import { putConfig, useFreshConfigFolder } from '@ostral/shared/config/config-folder.fixture';
import { expect, onTestFinished, test, vi } from 'vitest';
import type { ActionCardServerContext } from '../ports';
import { newSession } from '../runtime.fixture';
import type { RuntimeTools } from '../session-runtime-agent';
import { buildSessionRuntimeLocalClaudeSdkToolMaterialization } from './materialize-tools';
import { composeSessionRuntimeSendPolicy, type RuntimeToolServices } from './send-policy';

useFreshConfigFolder();

const service = () => ({ createMcpServer: vi.fn(() => createSdkMcpServer({ name: 'any' })) });

/**
 * By default Gmail is connected, which satisfies both the files channel and the action cards. Code
 * mode is on throughout, so the connectors channel depends on the backend alone.
 */
function materialize(
  session: ReturnType<typeof newSession>,
  services: RuntimeToolServices,
  traceId: string,
  isHeartbeatSweep: boolean,
  connectedApps = ['gmail'],
  localApps: string[] = [],
) {
  const policy = composeSessionRuntimeSendPolicy({
    session,
    services,
    traceId,
    turn: { isHeartbeatSweep },
    connectedApps,
    localApps,
    codeModeEnabled: true,
  });
  return buildSessionRuntimeLocalClaudeSdkToolMaterialization({ ...policy, session, services });
}

/** Takes the servers as a new engine does, and answers their channels. */
function connect({ sessionToolServers }: RuntimeTools): string[] {
  // A key is listed only if its server has an instance, so a mere entry in the record is not
  // enough.
  return Object.entries(sessionToolServers).flatMap(([key, server]) =>
    'instance' in server && server.instance ? key : [],
  );
}

test('a channel needs its service and its gate', () => {
  const session = newSession({ todoTaskId: 'task' });
  const all = {
    backendFetch: fetch,
    automationService: service(),
    tasksService: service(),
    filesService: service(),
    actionCardService: service(),
  };
  // The rest arguments are the connected apps and then the local ones. Leaving them out gives the
  // defaults of materialize, while an explicit [] means that no app is connected.
  const channels = (services: RuntimeToolServices, sweep: boolean, ...apps: string[][]) =>
    connect(materialize(session, services, 't', sweep, ...apps)).join(' ');

  // Even a heartbeat sweep is left with just the two channels that the plan adds without a
  // condition.
  expect(channels({}, true)).toBe('preferences session');
  // The tasks service is present, but its gate stays off until the config below is written. The
  // mobile_log channel is absent because this turn is not a sweep.
  expect(channels(all, false)).toBe(
    'preferences session automations connectors mobile_log_read files action_cards',
  );
  putConfig({ tasksAlphaEnabled: true });
  expect(channels(all, true)).toBe(
    'preferences session automations connectors tasks mobile_log mobile_log_read files action_cards',
  );
  expect(all.actionCardService.createMcpServer).toHaveBeenLastCalledWith(
    expect.objectContaining({ mode: 'list-only' }),
  );
  // The gate covers both mobile log channels.
  setMissingBackendFeatures(['mobileCompanion']);
  // The setting outlasts the test, so it is put back even when an expectation below fails.
  onTestFinished(() => void setMissingBackendFeatures([]));
  expect(channels(all, false)).toBe('preferences session automations connectors tasks files action_cards');
  expect(all.actionCardService.createMcpServer).toHaveBeenLastCalledWith(
    expect.objectContaining({ mode: 'full', kinds: ['gmail_send'] }),
  );
  for (const context of [
    { kind: 'heartbeat', heartbeatSessionId: session.id },
    { kind: 'taskAttached', taskId: 'task' },
  ])
    expect(all.tasksService.createMcpServer).toHaveBeenCalledWith(
      expect.objectContaining(context),
      expect.anything(),
    );
  // None of Drive's tools sends a card.
  expect(channels(all, false, ['google-drive'])).toBe(
    'preferences session automations connectors tasks files',
  );
  // Without a connected app both files and action_cards go. The local app in the next check brings
  // back only the cards, because files needs an app with a server.
  expect(channels(all, false, [])).toBe('preferences session automations connectors tasks');
  expect(channels(all, false, [], ['imessage'])).toBe(
    'preferences session automations connectors tasks action_cards',
  );
});

test("a server that the engine keeps reports the new turn's trace, and a changed setting replaces it", () => {
  const session = newSession();
  const createMcpServer = vi.fn((_context: ActionCardServerContext) =>
    createSdkMcpServer({ name: 'action_cards' }),
  );
  const tools = (traceId: string) =>
    materialize(session, { actionCardService: { createMcpServer } }, traceId, false);

  const first = tools('one');
  connect(first);
  expect(tools('two').sessionToolsFingerprint).toBe(first.sessionToolsFingerprint);
  expect(createMcpServer).toHaveBeenCalledOnce();
  // The server was created with the context of turn 'one', yet its getter answers 'two'. A trace
  // id copied at creation would fail here.
  expect(createMcpServer.mock.calls[0]?.[0].getTraceId()).toBe('two');
  // The session, services and trace are the same as before, so only the setting can account for
  // the new fingerprint.
  putConfig({ fiberEnabled: false });
  expect(tools('two').sessionToolsFingerprint).not.toBe(first.sessionToolsFingerprint);
});
