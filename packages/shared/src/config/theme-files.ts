import { cpSync, existsSync, mkdirSync, readdirSync, readFileSync } from 'node:fs';
import { basename, dirname, extname, join } from 'node:path';
import { lenient, lenientList } from '@ostral/core/json/lenient';
import { ALL_COLOR_KEYS, type PresetTheme, type PresetThemeEntry } from '@ostral/core/themes/theme';
import { z } from 'zod';
import { atomicWriteFileSync } from '../files/atomic-write';
import { setAside } from '../files/set-aside';
import { debug } from '../logging/debug';
import { mainLog } from '../logging/logger';
import { getBundledAssetsDir } from '../paths/bundled-assets';
import { isPlainPathSegment } from '../paths/path-segment';
import { getAppThemesDir, getConfigDir } from './config-dir';
import { readSettingsFile } from './settings-file';
import { isValidThemeFile } from './validate-theme';

const URL_SCHEME = /^[a-z][a-z\d+.-]*:/i;

const IMAGE_MEDIA_TYPES: Record<string, string> = {
  '.png': 'image/png',
  '.jpg': 'image/jpeg',
  '.jpeg': 'image/jpeg',
  '.gif': 'image/gif',
  '.webp': 'image/webp',
  '.svg': 'image/svg+xml',
};

const optionalText = lenient(z.string());
const colors = Object.fromEntries(ALL_COLOR_KEYS.map((key) => [key, optionalText]));

/** A theme as far as it can be shown: a malformed member reads as absent. */
const themeSchema = z.looseObject({
  ...colors,
  name: optionalText,
  description: optionalText,
  supportedModes: lenient(lenientList(z.enum(['light', 'dark']))),
  mode: lenient(z.enum(['solid', 'scenic'])),
  backgroundImage: optionalText,
  dark: lenient(z.looseObject(colors)),
  shikiTheme: lenient(z.looseObject({ light: optionalText, dark: optionalText })),
});

const seededFolders = new Set<string>();

function getAppThemePath(): string {
  return join(getConfigDir(), 'theme.json');
}

function readTheme(path: string): PresetTheme | null {
  return themeSchema.safeParse(readSettingsFile(path)).data ?? null;
}

export function loadAppTheme(): PresetTheme | null {
  return readTheme(getAppThemePath());
}

/** The id of the theme in a file of this name; undefined for any other file. */
export function getThemeIdOfFile(fileName: string): string | undefined {
  return fileName.endsWith('.json') ? basename(fileName, '.json') : undefined;
}

export function listThemeIds(folder: string): string[] {
  try {
    return readdirSync(folder).flatMap((name) => getThemeIdOfFile(name) ?? []);
  } catch {
    return [];
  }
}

export function getPresetThemePath(id: string): string {
  return join(getAppThemesDir(), `${id}.json`);
}

/** Seeds the bundled presets, once per process. A valid edit stays; a broken one is set aside and replaced. */
export function ensurePresetThemes(): void {
  const themesDir = getAppThemesDir();
  if (seededFolders.has(themesDir)) return;
  seededFolders.add(themesDir);

  mkdirSync(themesDir, { recursive: true });
  const bundledDir = getBundledAssetsDir('themes');
  if (!bundledDir) return;
  try {
    for (const id of listThemeIds(bundledDir)) {
      if (isValidThemeFile(getPresetThemePath(id))) continue;
      setAside(getPresetThemePath(id));
      resetPresetTheme(id);
    }
    // The pictures that scenic presets name.
    cpSync(bundledDir, themesDir, { recursive: true, force: false });
  } catch (error) {
    debug('[config] Stopped copying preset themes:', error);
  }
}

/** Overwrites the user's copy of a preset with the bundled one. False when there is none or the copy fails. */
export function resetPresetTheme(id: string): boolean {
  const bundledDir = getBundledAssetsDir('themes');
  if (!bundledDir || !isPlainPathSegment(id)) return false;
  try {
    atomicWriteFileSync(getPresetThemePath(id), readFileSync(join(bundledDir, `${id}.json`)), {
      createParents: true,
    });
    return true;
  } catch {
    return false;
  }
}

/** Pages cannot read files, so a picture that lies beside the theme is handed out as a data URL. */
function inlineBackgroundImage(theme: PresetTheme, themePath: string): PresetTheme {
  const { backgroundImage } = theme;
  if (!backgroundImage || URL_SCHEME.test(backgroundImage)) return theme;

  const imagePath = join(dirname(themePath), backgroundImage);
  if (!existsSync(imagePath)) {
    mainLog.warn(`Theme background image not found: ${imagePath}`);
    return theme;
  }
  try {
    const mediaType = IMAGE_MEDIA_TYPES[extname(imagePath).toLowerCase()] ?? 'application/octet-stream';
    return { ...theme, backgroundImage: `data:${mediaType};base64,${readFileSync(imagePath, 'base64')}` };
  } catch (error) {
    mainLog.warn(`Failed to read theme background image: ${imagePath}`, error);
    return theme;
  }
}

export function loadPresetTheme(id: string): PresetThemeEntry | null {
  if (!isPlainPathSegment(id)) return null;
  const path = getPresetThemePath(id);
  const theme = readTheme(path);
  return theme && { id, path, theme: inlineBackgroundImage(theme, path) };
}

/** The default theme first, then the others by display name. */
export function loadPresetThemes(): PresetThemeEntry[] {
  ensurePresetThemes();
  const rank = ({ id }: PresetThemeEntry) => (id === 'default' ? 0 : 1);
  const displayName = ({ id, theme }: PresetThemeEntry) => theme.name || id;
  return listThemeIds(getAppThemesDir())
    .flatMap((id) => loadPresetTheme(id) ?? [])
    .sort((a, b) => rank(a) - rank(b) || displayName(a).localeCompare(displayName(b)));
}
