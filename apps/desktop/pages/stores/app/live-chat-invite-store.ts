/*
 * Mirrors two stored values in a page store, a count of sent messages and a dismissal flag,
 * writing storage first on each change.
 */
import { create } from 'zustand';
import { storageKeys } from '../../storage/storage-keys';
import { readStoredValue, writeStoredValue } from '../../storage/stored-value';

export const useLiveChatInviteStore = create(() => ({
  chatMessagesSent: readStoredValue(storageKeys.chatMessagesSent, 0),
  liveChatInviteDismissed: readStoredValue(storageKeys.liveChatInviteDismissed, false),
}));

export function countSentMessage(): void {
  // Counts on from the stored number, not the store's copy, which may be older.
  const chatMessagesSent = readStoredValue(storageKeys.chatMessagesSent, 0) + 1;
  writeStoredValue(storageKeys.chatMessagesSent, chatMessagesSent);
  useLiveChatInviteStore.setState({ chatMessagesSent });
}

export function dismissLiveChatInvite(): void {
  writeStoredValue(storageKeys.liveChatInviteDismissed, true);
  useLiveChatInviteStore.setState({ liveChatInviteDismissed: true });
}
