import type { UpdateInfo } from '@ostral/contract/update-info';
import type { AuthStatus } from '@ostral/core/account/auth-status';
import type { CredentialStoreIssue } from '@ostral/core/account/credential-health';
import { create } from 'zustand';
import { storageKeys } from '../../storage/storage-keys';
import { readStoredValue, writeStoredValue } from '../../storage/stored-value';
import { rendererErrorReporter } from '../../telemetry/error-reporter';

export type AuthState =
  | { status: 'loading' | 'unauthenticated'; userEmail?: undefined }
  | { status: 'authenticated'; userEmail: string };

interface AppStore {
  shellPhase: 'booting' | 'reconciling_context' | 'ready' | 'unauthenticated';
  /** Set when start-up has failed for good. Only a reload clears it. */
  initError: string | null;
  auth: AuthState;
  credentialHealthIssues: CredentialStoreIssue[];
  fullscreenOverlayOpen: boolean;
  resetDialogOpen: boolean;
  /** The preferences page has yet to scroll to its list of keyboard shortcuts. */
  isShortcutReferenceWanted: boolean;
  isFocusModeActive: boolean;
  isSidebarVisible: boolean;
  /** There is no room for the sidebar beside the content, so it opens over it and is otherwise folded away. */
  isWindowNarrow: boolean;
  updateInfo: UpdateInfo | null;
  dismissedUpdateVersion: string | null;
  /** True in builds that are not packaged. */
  debugMode: boolean;

  setFullscreenOverlayOpen: (open: boolean) => void;
  setResetDialogOpen: (open: boolean) => void;
  toggleFocusMode: () => void;
  toggleSidebarVisible: () => void;
  setWindowNarrow: (narrow: boolean) => void;
}

export const useAppStore = create<AppStore>((set, get) => ({
  shellPhase: 'booting',
  initError: null,
  auth: { status: 'loading' },
  credentialHealthIssues: [],
  fullscreenOverlayOpen: false,
  resetDialogOpen: false,
  isShortcutReferenceWanted: false,
  isFocusModeActive: readStoredValue(storageKeys.focusModeEnabled, false),
  isSidebarVisible: readStoredValue(storageKeys.sidebarVisible, true),
  isWindowNarrow: false,
  updateInfo: null,
  dismissedUpdateVersion: null,
  debugMode: false,

  setFullscreenOverlayOpen: (fullscreenOverlayOpen) => set({ fullscreenOverlayOpen }),
  setResetDialogOpen: (resetDialogOpen) => set({ resetDialogOpen }),
  toggleFocusMode() {
    set({ isFocusModeActive: !get().isFocusModeActive });
    writeStoredValue(storageKeys.focusModeEnabled, get().isFocusModeActive);
  },
  /** In focus mode, which hides the sidebar, this leads back out. */
  toggleSidebarVisible() {
    const { isFocusModeActive, isSidebarVisible, toggleFocusMode } = get();
    if (isFocusModeActive) toggleFocusMode();
    set({ isSidebarVisible: isFocusModeActive || !isSidebarVisible });
    if (!get().isWindowNarrow) writeStoredValue(storageKeys.sidebarVisible, get().isSidebarVisible);
  },
  setWindowNarrow(isWindowNarrow) {
    const isSidebarVisible = !isWindowNarrow && readStoredValue(storageKeys.sidebarVisible, true);
    set({ isWindowNarrow, isSidebarVisible });
  },
}));

export function setAuth(status: AuthStatus): void {
  useAppStore.setState({
    auth: status.authenticated
      ? { status: 'authenticated', userEmail: status.userEmail }
      : { status: 'unauthenticated' },
  });
}

export function reportAppFailure(
  name: string,
  op: string,
  error: unknown,
  attributes?: Record<string, string>,
): void {
  rendererErrorReporter.reportError(name, error, { store: 'app', op, ...attributes });
}
