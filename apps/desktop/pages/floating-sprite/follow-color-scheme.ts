import type { ThemeState } from '@ostral/contract/resources/theme';
import { ipcClient } from '../bridge-client/ipc-client';
import { resource } from '../bridge-client/requests';

type SchemeState = Pick<ThemeState, 'mode' | 'systemDark'>;

/** Light or dark, for the life of the page. The theme store would paint a backdrop, and this page has none. */
export function followColorScheme(): void {
  let state: SchemeState = { mode: 'system', systemDark: false };

  function apply(change: Partial<SchemeState>): void {
    state = { ...state, ...change };
    const dark = state.mode === 'system' ? state.systemDark : state.mode === 'dark';
    document.documentElement.classList.toggle('dark', dark);
    document.documentElement.classList.toggle('light', !dark);
  }

  function readTheme(): void {
    // Without an answer the system's scheme stays.
    resource('theme', 'list').then(apply, () => {});
  }

  apply({ systemDark: matchMedia('(prefers-color-scheme: dark)').matches });
  readTheme();
  ipcClient.onSystemThemeChange((systemDark) => apply({ systemDark }));
  ipcClient.onResourceInvalidated((name) => {
    if (name === 'theme') readTheme();
  });
}
