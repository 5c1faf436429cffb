/*
 * Compares two sets of channels: those that the bridge calls, collected with a fake transport, and
 * those that `registerIpcHandlers` serves on an in-memory host. A channel in the first set but not
 * in the second is a call that no handler would answer.
 */
import { BRIDGE_MEMBERS } from '@ostral/contract/bridge/members';
import { IPC_CHANNELS } from '@ostral/contract/channels';
import { setUpWorkspace } from '@ostral/shared/workspaces/workspace.fixture';
import { createMemoryHost } from '@ostral/testkit/memory-host';
import { expect, onTestFinished, test, vi } from 'vitest';
import { resolveBackendConfig } from '../backend/backend-config';
import { TestControlState } from '../test-control/test-control-state';
import { DeepLinkQueue } from './deep-link-queue';
import { registerIpcHandlers } from './ipc-handlers';
import { readLaunchSettings } from './launch-settings';
import { Lifecycle } from './lifecycle';
import { createServices } from './services';
import { SmokeRun } from './smoke-run';

/** The channels on which the bridge's members call the main process. */
function channelsOfBridge(): Set<string> {
  const channels = new Set<string>();
  const transport = {
    // `add` returns the set itself, which is truthy, so this records the channel and answers `ok:
    // true` in one expression.
    request: async (channel: string) => ({ ok: Boolean(channels.add(channel)) }),
    send: (channel: string) => void channels.add(channel),
    subscribe: () => () => {},
    versions: { node: '', chrome: '', shell: '' },
  };
  // Members are called without arguments, because only the channel they use counts here, not what
  // they send.
  for (const member of Object.values(BRIDGE_MEMBERS)) Reflect.apply(member.bind(transport), undefined, []);
  return channels;
}

// The types prove this for RPC methods and resources, but not for named channels.
test('every channel that a page can call has a handler', () => {
  setUpWorkspace();
  vi.stubEnv('OSTRAL_DISABLE_TELEMETRY', '');
  const host = createMemoryHost();
  // The spies have to be in place before the registration below, since they record only the calls
  // made after them.
  const registrations = [vi.spyOn(host.channels, 'handle'), vi.spyOn(host.channels, 'on')];
  const settings = readLaunchSettings(host.app);
  const lifecycle = new Lifecycle();
  onTestFinished(() => lifecycle.shutDown());

  registerIpcHandlers(
    createServices({
      host,
      backend: resolveBackendConfig({ isPackaged: false }),
      settings,
      lifecycle,
      deepLinks: new DeepLinkQueue('ostral-dev'),
      smoke: new SmokeRun(host, settings.smoke),
      testControl: new TestControlState(),
    }),
  );

  // Handlers are registered under a key of `IPC_CHANNELS`, such as `IPC`, while the bridge uses
  // the channel string. The lookup brings both to the same form.
  const served = new Set<string>(
    registrations.flatMap(({ mock }) => mock.calls.map(([key]) => IPC_CHANNELS[key])),
  );
  // Only a smoke run listens for the beacon.
  expect([...channelsOfBridge()].filter((channel) => !served.has(channel))).toEqual([
    IPC_CHANNELS.RENDERER_SMOKE_BEACON,
  ]);
});
