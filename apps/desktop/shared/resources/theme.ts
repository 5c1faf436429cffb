/*
 * Reads the whole theme state, which `get` and `list` answer in the same shape, and changes it
 * either for the application or for one workspace.
 */
import type { ThemeFont, ThemeMode } from '@ostral/core/config/stored-config';

export interface AppThemePreferences {
  colorTheme: string;
  mode: ThemeMode;
  font: ThemeFont;
}

export interface ThemeState extends AppThemePreferences {
  systemDark: boolean;
  /** By workspace id; no value where the workspace follows the application's theme. */
  workspaceThemes: Record<string, string | undefined>;
}

export interface ThemeResource {
  get: { params: void; result: ThemeState };
  list: { params: void; result: ThemeState };
  /**
   * `scope` decides what can be sent: mode and font belong to the application alone, and a
   * workspace can only choose its theme.
   */
  update: {
    params:
      | { scope: 'app'; preferences: Partial<AppThemePreferences> }
      | { scope: 'workspace'; workspaceId: string; themeId?: string | null };
    result: null;
  };
}
