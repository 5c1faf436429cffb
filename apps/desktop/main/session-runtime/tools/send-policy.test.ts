import { createSdkMcpServer } from '@ostral/claude-agent-sdk/tools';
import { putConfig, useFreshConfigFolder } from '@ostral/shared/config/config-folder.fixture';
import { expect, test, vi } from 'vitest';
import type { ActionCardServerContext } from '../ports';
import { newSession } from '../runtime.fixture';
import { buildSessionRuntimeLocalClaudeSdkToolMaterialization } from './materialize-tools';
import { composeSessionRuntimeSendPolicy, type RuntimeToolServices } from './send-policy';

useFreshConfigFolder();

const service = () => ({ createMcpServer: vi.fn(() => createSdkMcpServer({ name: 'any' })) });

function materialize(
  session: ReturnType<typeof newSession>,
  services: RuntimeToolServices,
  traceId: string,
  isHeartbeatSweep: boolean,
) {
  const policy = composeSessionRuntimeSendPolicy({
    session,
    services,
    traceId,
    turn: { isHeartbeatSweep },
    codeModeEnabled: true,
  });
  return buildSessionRuntimeLocalClaudeSdkToolMaterialization({ ...policy, session, services });
}

test('a channel needs its service and its gate', async () => {
  const session = newSession({ todoTaskId: 'task' });
  const all = {
    backendFetch: fetch,
    automationService: service(),
    tasksService: service(),
    filesService: service(),
    actionCardService: service(),
  };
  const channels = async (services: RuntimeToolServices, sweep: boolean) =>
    Object.keys((await materialize(session, services, 't', sweep)).sessionToolServers).join(' ');

  expect(await channels({}, true)).toBe('preferences session');
  expect(await channels(all, false)).toBe(
    'preferences session automations connectors mobile_log_read files action_cards',
  );
  putConfig({ tasksAlphaEnabled: true });
  expect(await channels(all, true)).toBe(
    'preferences session automations connectors tasks mobile_log mobile_log_read files action_cards',
  );
  expect(all.actionCardService.createMcpServer).toHaveBeenLastCalledWith(
    expect.objectContaining({ mode: 'list-only' }),
  );
  await channels(all, false);
  expect(all.tasksService.createMcpServer.mock.calls).toMatchObject([
    [{ kind: 'heartbeat', heartbeatSessionId: session.id }],
    [{ kind: 'taskAttached', taskId: 'task' }],
  ]);
});

test("a server that the engine keeps reports the new turn's trace, and a changed setting replaces it", async () => {
  const session = newSession();
  const createMcpServer = vi.fn((_context: ActionCardServerContext) =>
    createSdkMcpServer({ name: 'action_cards' }),
  );
  const fingerprint = async (traceId: string) =>
    (await materialize(session, { actionCardService: { createMcpServer } }, traceId, false))
      .sessionToolsFingerprint;

  const first = await fingerprint('one');
  expect(await fingerprint('two')).toBe(first);
  expect(createMcpServer.mock.calls[0]?.[0].getTraceId()).toBe('two');
  putConfig({ fiberEnabled: false });
  expect(await fingerprint('two')).not.toBe(first);
});
