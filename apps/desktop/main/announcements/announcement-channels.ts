/*
 * Connects the announcement poller to the windows: changes are pushed to them, and a window can
 * ask for the current announcement or report that the user has acknowledged one.
 */
import type { Announcement } from '@ostral/contract/announcement';
import type { ChannelRegistry } from '@ostral/host/facets/channels';
import { mainLog } from '@ostral/shared/logging/logger';
import { broadcast } from '../ipc/broadcast';
import type { AnnouncementPoller } from './announcement-poller';

export function broadcastAnnouncement(announcement: Announcement | null): void {
  // Null goes out too, and tells the windows of a withdrawal.
  const count = broadcast('ANNOUNCEMENT_SHOW', announcement);
  mainLog.info(`[Announcements] Broadcasting ${announcement?.id ?? 'retraction'} to ${count} window(s)`);
}

export function registerAnnouncementChannels(channels: ChannelRegistry, poller: AnnouncementPoller): void {
  // The first poll usually ends before any window listens.
  channels.handle('ANNOUNCEMENT_REQUEST_CURRENT', () => {
    const current = poller.getCurrent();
    mainLog.info(`[Announcements] Renderer requested current — ${current?.id ?? 'none cached'}`);
    return current;
  });
  channels.handle('ANNOUNCEMENT_ACK', (_sender, id) => {
    // The id comes from a renderer with no checked type, and the poller writes it to disk, so
    // other values and the empty string are ignored.
    if (typeof id === 'string' && id) poller.acknowledge(id);
  });
}
