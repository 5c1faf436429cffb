import { ipcClient } from '../../bridge-client/ipc-client';
import { navigate } from '../../routes/navigation';
import { logout } from './account-actions';
import { useAppStore } from './app-store';

const openPreferences = () => navigate({ kind: 'settings-subpage', subpage: 'preferences' });

/** The application-level commands of the menus. */
export const appActions = {
  onOpenFile: (path: string) => ipcClient.openFile(path),
  onOpenUrl: (url: string) => ipcClient.openUrl(url),
  onOpenSettings: () => navigate({ kind: 'settings' }),
  onOpenKeyboardShortcuts: openPreferences,
  onOpenStoredUserPreferences: openPreferences,
  onSignOut: logout,
  onReset: () => useAppStore.getState().setResetDialogOpen(true),
};

export function useAppActions() {
  return appActions;
}
