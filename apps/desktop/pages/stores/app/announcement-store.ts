import type { Announcement } from '@ostral/contract/announcement';
import { create } from 'zustand';
import { ipcClient } from '../../bridge-client/ipc-client';
import type { Unsubscribe } from '../subscriptions';

const useAnnouncementStore = create<{ current: Announcement | null }>(() => ({ current: null }));

const show = (current: Announcement | null) => useAnnouncementStore.setState({ current });

export function initAnnouncements(): Unsubscribe {
  // The first poll usually ends before any window exists.
  ipcClient
    .requestCurrentAnnouncement()
    .then(show, (error: unknown) =>
      console.warn('[AnnouncementStore] Failed to load the announcement:', error),
    );
  return ipcClient.onAnnouncementShow(show);
}

export function acknowledgeAnnouncement(id: string): void {
  show(null);
  ipcClient
    .ackAnnouncement(id)
    .catch((error: unknown) => console.warn('[AnnouncementStore] Failed to acknowledge:', error));
}

/** The current announcement, when it is meant for this surface. One that names none is a modal. */
export function useAnnouncement(surface: 'modal' | 'banner'): Announcement | null {
  return useAnnouncementStore(({ current }) => ((current?.surface ?? 'modal') === surface ? current : null));
}
