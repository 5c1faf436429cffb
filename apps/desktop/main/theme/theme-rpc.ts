import { fail, type IpcResponse, ok } from '@ostral/contract/envelope';
import type { ThemeRpc } from '@ostral/contract/rpc/theme';
import { loadAppTheme, loadPresetTheme, loadPresetThemes } from '@ostral/shared/config/theme-files';
import { z } from 'zod';
import { failureMessage } from '../ipc/failure-message';
import type { Handlers } from '../ipc/handlers';

const presetParams = z.object({ themeId: z.string().min(1) });

async function load<Data>(what: string, read: () => Data): Promise<IpcResponse<Data>> {
  try {
    return ok(read());
  } catch (error) {
    return fail('internal', failureMessage(error, `Failed to load ${what}`), { kind: 'retry' });
  }
}

export function createThemeRpcs(): Handlers<ThemeRpc> {
  return {
    'theme.getApp': () => load('app theme', loadAppTheme),
    'theme.getPresets': () => load('preset themes', loadPresetThemes),
    'theme.loadPreset': (params) =>
      load('preset theme', () => loadPresetTheme(presetParams.parse(params).themeId)),
  };
}
