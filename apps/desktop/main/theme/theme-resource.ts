import { fail, type IpcResponse, ok } from '@ostral/contract/envelope';
import type { ThemeResource, ThemeState } from '@ostral/contract/resources/theme';
import { THEME_FONTS, THEME_MODES } from '@ostral/core/config/stored-config';
import type { AppearanceFacet } from '@ostral/host/facets/displays';
import {
  getColorTheme,
  getThemeFont,
  getThemeMode,
  setColorTheme,
  setThemeFont,
  setThemeMode,
} from '@ostral/shared/config/settings';
import { getWorkspaces } from '@ostral/shared/config/workspaces';
import { ipcLog } from '@ostral/shared/logging/logger';
import { getWorkspaceColorTheme, setWorkspaceColorTheme } from '@ostral/shared/workspaces/workspace-config';
import { z } from 'zod';
import { requireStoredConfig } from '../config/require-stored-config';
import { failureMessage } from '../ipc/failure-message';
import type { ResourceHandlers } from '../ipc/handlers';

interface ThemeDeps {
  appearance: Pick<AppearanceFacet, 'isDark'>;
  broadcastInvalidation(resource: 'theme'): void;
}

const scopeParams = z.object({ scope: z.string().min(1) });
const appParams = z.object({
  preferences: z
    .object({ colorTheme: z.string().min(1), mode: z.enum(THEME_MODES), font: z.enum(THEME_FONTS) })
    .partial(),
});
const workspaceParams = z.object({ workspaceId: z.string().min(1), themeId: z.string().nullish() });

function updateApp(params: unknown): IpcResponse<null> {
  const { preferences } = appParams.parse(params);
  requireStoredConfig();
  if (preferences.colorTheme) setColorTheme(preferences.colorTheme);
  if (preferences.mode) setThemeMode(preferences.mode);
  if (preferences.font) setThemeFont(preferences.font);
  ipcLog.info('theme.update: app preferences set', preferences);
  return ok(null);
}

function updateWorkspace(params: unknown): IpcResponse<null> {
  const { workspaceId, themeId } = workspaceParams.parse(params);
  const workspace = getWorkspaces().find(({ id }) => id === workspaceId);
  if (!workspace) return fail('resource_not_found', 'Workspace not found');
  if (!setWorkspaceColorTheme(workspace.rootPath, themeId ?? undefined)) {
    return fail(
      'internal',
      'Could not save the theme. Check that its file name has only letters, digits, "-" and "_", and that the workspace\'s config.json is valid.',
    );
  }
  ipcLog.info(`theme.update: workspace ${workspaceId} theme set to ${themeId}`);
  return ok(null);
}

export function createThemeHandler({
  appearance,
  broadcastInvalidation,
}: ThemeDeps): ResourceHandlers<ThemeResource> {
  const get = async (): Promise<IpcResponse<ThemeState>> => {
    try {
      return ok({
        colorTheme: getColorTheme(),
        mode: getThemeMode(),
        font: getThemeFont(),
        systemDark: appearance.isDark(),
        workspaceThemes: Object.fromEntries(
          getWorkspaces().map(({ id, rootPath }) => [id, getWorkspaceColorTheme(rootPath)]),
        ),
      });
    } catch (error) {
      ipcLog.warn('theme.get: Failed to load theme state:', error);
      return fail('internal', failureMessage(error, 'Failed to load theme state'), { kind: 'retry' });
    }
  };

  return {
    get,
    list: get,
    update: async (params) => {
      const { scope } = scopeParams.parse(params);
      if (scope !== 'app' && scope !== 'workspace')
        return fail('input_invalid', `Unknown theme scope: ${scope}`);
      try {
        const answer = scope === 'app' ? updateApp(params) : updateWorkspace(params);
        if (answer.ok) broadcastInvalidation('theme');
        return answer;
      } catch (error) {
        return fail('internal', failureMessage(error, 'Failed to update theme'));
      }
    },
  };
}
