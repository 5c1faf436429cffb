/*
 * Connects the pages to the services of the main process. RPC methods and resources share the one
 * channel `IPC`, behind a router, while features with named channels register these through
 * functions of their own. It runs as the first step of the startup, before the services have
 * started, so the router is given `startupReadiness` to tell whether the session runtime is there
 * yet.
 */
import { assertUniqueIpcChannels, IPC_CHANNELS } from '@ostral/contract/channels';
import { getDeviceId } from '@ostral/shared/config/device-id';
import { registerAnalyticsChannel } from '../analytics/analytics-channel';
import { registerAnnouncementChannels } from '../announcements/announcement-channels';
import { registerUpdateChannels } from '../auto-update/update-channels';
import { registerFileChannels } from '../files/register-file-channels';
import { createRouter } from '../ipc/router';
import { registerMenuChannels } from '../menu/menu-channels';
import { registerConfirmationChannels } from '../platform/confirmation-channels';
import { registerShellChannels } from '../platform/shell-channels';
import { registerSystemChannels } from '../platform/system-channels';
import { registerResetChannel } from '../reset/reset-channel';
import { registerRendererTelemetryIpc } from '../telemetry/telemetry';
import { registerWorkspaceChannels } from '../workspace/workspace-channels';
import { createResourceRegistry } from './resource-registry';
import { createRpcRegistry } from './rpc-registry';
import type { Services } from './services';

/** From here on pages can call the main process. */
export function registerIpcHandlers(services: Services): void {
  const { host, startupReadiness, testControl } = services;
  const { channels } = host;
  // Comes before the first registration, so that an error here leaves no channels half set up.
  assertUniqueIpcChannels(Object.entries(IPC_CHANNELS));

  // This `startupReadiness` is the object that the startup later marks as ready or failed. Passing
  // another one would leave gated requests waiting.
  const router = createRouter({
    rpcs: createRpcRegistry(services),
    resources: createResourceRegistry(services),
    startupReadiness,
    deviceId: getDeviceId(),
  });
  // The router gets the id of the sender and not the sender itself, which is enough to tell the
  // calling pages apart.
  channels.handle('IPC', (sender, request) => router(sender.id, request));

  // Test control gets to see the events that arrive on this channel.
  registerAnalyticsChannel(channels, (event) => testControl.captureAnalyticsEvent(event));
  registerAnnouncementChannels(channels, services.announcementPoller);
  registerConfirmationChannels(host);
  registerFileChannels(services);
  registerMenuChannels(host, services.zoom);
  registerRendererTelemetryIpc(channels);
  registerResetChannel(services);
  registerShellChannels(host);
  registerSystemChannels(host);
  registerUpdateChannels(channels, services);
  registerWorkspaceChannels(services);
  services.introOverlay.registerChannels();
}
