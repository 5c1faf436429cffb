/*
 * Decides whether this build can update itself and hands the adapter its updater: the one of
 * electron-updater, joined on macOS by Electron's own.
 */
import { existsSync } from 'node:fs';
import { join } from 'node:path';
import { app, autoUpdater } from 'electron';
import electronUpdater from 'electron-updater';
import type { UpdatesFacet } from '../facets/updates';
import { adaptUpdateClient } from './update-client';

/** Undefined unless the build was packaged with a release feed. */
export function createElectronUpdates(): UpdatesFacet | undefined {
  // In a development run resourcesPath belongs to the Electron binary, so the file is looked for
  // in packaged builds alone.
  if (!app.isPackaged || !existsSync(join(process.resourcesPath, 'app-update.yml'))) return undefined;
  return adaptUpdateClient(
    electronUpdater.autoUpdater,
    process.platform === 'darwin' ? autoUpdater : undefined,
  );
}
