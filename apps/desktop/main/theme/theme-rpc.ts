/*
 * Answers requests for the application's theme and the presets by reading them inside `answer`, so
 * that a read that throws becomes a failure marked for retry.
 */
import type { ThemeRpc } from '@ostral/contract/rpc/theme';
import { loadAppTheme, loadPresetTheme, loadPresetThemes } from '@ostral/shared/config/theme-files';
import { z } from 'zod';
import { answer } from '../ipc/answer';
import type { Handlers } from '../ipc/handlers';

const presetParams = z.object({ themeId: z.string().min(1) });

/**
 * Takes a function, not a result, because only what runs inside `answer` has its errors turned
 * into an answer.
 */
const load = <Data>(what: string, read: () => Data) => answer(`Failed to load ${what}`, 'retry', read);

export function createThemeRpcs(): Handlers<ThemeRpc> {
  return {
    'theme.getApp': () => load('app theme', loadAppTheme),
    'theme.getPresets': () => load('preset themes', loadPresetThemes),
    'theme.loadPreset': (params) =>
      load('preset theme', () => loadPresetTheme(presetParams.parse(params).themeId)),
  };
}
