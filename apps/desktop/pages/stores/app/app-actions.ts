/*
 * Gives the menus their commands, which navigate, set store state or sign out.
 */
import { ipcClient } from '../../bridge-client/ipc-client';
import { navigate } from '../../routes/navigation';
import { logout } from './account-actions';
import { useAppStore } from './app-store';

/** The application-level commands of the menus. */
export const appActions = {
  onOpenSettings: () => navigate({ kind: 'settings' }),
  onOpenKeyboardShortcuts() {
    // Set before navigating, so that the preferences page can find it on opening.
    useAppStore.setState({ isShortcutReferenceWanted: true });
    navigate({ kind: 'settings-subpage', subpage: 'preferences' });
  },
  async onSignOut() {
    if (await ipcClient.showLogoutConfirmation()) await logout();
  },
  // Only opens the dialog; nothing is deleted here.
  onReset: () => useAppStore.getState().setResetDialogOpen(true),
};
