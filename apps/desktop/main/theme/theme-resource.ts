/*
 * Answers reads of the theme state and saves changes to it, for the whole application or for one
 * workspace. An update first reads its scope, then hands the same params to that scope's function,
 * which parses the rest itself. These functions signal a failure by throwing, which `answer` turns
 * into an error answer. The invalidation is broadcast only after a save that did not throw.
 */
import type { ThemeResource } from '@ostral/contract/resources/theme';
import { THEME_FONTS, THEME_MODES } from '@ostral/core/config/stored-config';
import type { AppearanceFacet } from '@ostral/host/facets/displays';
import { getSetting, setSetting } from '@ostral/shared/config/settings';
import { getWorkspaces } from '@ostral/shared/config/workspaces';
import { ipcLog } from '@ostral/shared/logging/logger';
import { getWorkspaceColorTheme, setWorkspaceColorTheme } from '@ostral/shared/workspaces/workspace-config';
import { z } from 'zod';
import { requireStoredConfig } from '../config/require-stored-config';
import { answer } from '../ipc/answer';
import type { ResourceHandlers } from '../ipc/handlers';
import { Refusal } from '../ipc/refusal';

interface ThemeDeps {
  appearance: Pick<AppearanceFacet, 'isDark'>;
  broadcastInvalidation(resource: 'theme'): void;
}

/**
 * Parsed outside `answer`, so a missing or empty scope rejects the call, while an unknown one such
 * as "page" gets a refusal as its answer.
 */
const scopeParams = z.object({ scope: z.string().min(1) });
const appParams = z.object({
  preferences: z
    .object({ colorTheme: z.string().min(1), mode: z.enum(THEME_MODES), font: z.enum(THEME_FONTS) })
    .partial(),
});
const workspaceParams = z.object({ workspaceId: z.string().min(1), themeId: z.string().nullish() });

/**
 * Every preference is optional, and one left out keeps its stored value: `{ mode: 'dark' }` writes
 * `themeMode` alone. All are parsed before the first write, so one bad field changes nothing.
 */
function updateApp(params: unknown): void {
  const { preferences } = appParams.parse(params);
  // Has to come before the first `setSetting`, so that a throw here leaves no preference half
  // saved.
  requireStoredConfig();
  if (preferences.colorTheme) setSetting('colorTheme', preferences.colorTheme);
  if (preferences.mode) setSetting('themeMode', preferences.mode);
  if (preferences.font) setSetting('themeFont', preferences.font);
  ipcLog.info('theme.update: app preferences set', preferences);
}

function updateWorkspace(params: unknown): void {
  const { workspaceId, themeId } = workspaceParams.parse(params);
  const workspace = getWorkspaces().find(({ id }) => id === workspaceId);
  if (!workspace) throw new Refusal('resource_not_found', 'Workspace not found');
  // A failed save is reported by a false result. Without this throw the update would go on to
  // broadcast and answer with success. A null theme is passed as undefined, which clears the
  // workspace's choice.
  if (!setWorkspaceColorTheme(workspace.rootPath, themeId ?? undefined))
    throw new Error(
      'Could not save the theme. Check that its file name has only letters, digits, "-" and "_", and that the workspace\'s config.json is valid.',
    );
  ipcLog.info(`theme.update: workspace ${workspaceId} theme set to ${themeId}`);
}

export function createThemeHandler({
  appearance,
  broadcastInvalidation,
}: ThemeDeps): ResourceHandlers<ThemeResource> {
  const get = () =>
    answer('Failed to load theme state', 'retry', () => ({
      colorTheme: getSetting('colorTheme'),
      mode: getSetting('themeMode'),
      font: getSetting('themeFont'),
      systemDark: appearance.isDark(),
      workspaceThemes: Object.fromEntries(
        getWorkspaces().map(({ id, rootPath }) => [id, getWorkspaceColorTheme(rootPath)]),
      ),
    }));

  return {
    get,
    list: get,
    update: async (params) => {
      const { scope } = scopeParams.parse(params);
      return answer('Failed to update theme', 'final', () => {
        if (scope === 'app') updateApp(params);
        else if (scope === 'workspace') updateWorkspace(params);
        else throw new Refusal('input_invalid', `Unknown theme scope: ${scope}`);
        broadcastInvalidation('theme');
        return null;
      });
    },
  };
}
