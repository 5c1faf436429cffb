/*
 * Prepares a complete update for tests: an AppImage on disk, a loopback server as the release feed
 * and electron-updater's client pointed at it. The feed object is read at each request, so a test
 * can change the version, spoil the download or drop connections while the client is in use. The
 * returned quit runs the handler that the client registered, without ending the process.
 */
import { createHash } from 'node:crypto';
import type { EventEmitter } from 'node:events';
import { writeFileSync } from 'node:fs';
import { type IncomingMessage, type RequestOptions, request } from 'node:http';
import { homedir } from 'node:os';
import { join } from 'node:path';
import { startLoopbackServer } from '@ostral/testkit/loopback-server';
import { AppImageUpdater } from 'electron-updater';
import type { AppAdapter } from 'electron-updater/out/AppAdapter';
import { ElectronHttpExecutor } from 'electron-updater/out/electronHttpExecutor';
import { onTestFinished, vi } from 'vitest';
import { adaptUpdateClient } from './update-client';

/** What stands in for the application at that version. */
export const appImageOf = (version: string) => `#!/bin/sh\n# Ostral ${version}\n`;

class NodeHttpExecutor extends ElectronHttpExecutor {
  override createRequest(options: RequestOptions, callback: (response: IncomingMessage) => void) {
    // Node's request takes the place of Electron's, and the cast covers the difference between
    // their types.
    return request(options, callback) as unknown as ReturnType<ElectronHttpExecutor['createRequest']>;
  }
}

/** The real client, less its two calls into Electron: the network stack and the last step of the quit. */
class NodeAppImageUpdater extends AppImageUpdater {
  readonly httpExecutor = new NodeHttpExecutor();

  override quitAndInstall(): void {
    // Installs neither silently nor with a start of the new version afterwards, and leaves out the
    // quit.
    this.install(false, false);
  }
}

/** An AppImage in the home folder, its update client, and a feed on loopback that offers version 2.0.0. */
export async function startReleaseFeed(runningVersion: string, macUpdater?: EventEmitter) {
  const feed = { version: '2.0.0', tampered: false, dropsConnections: false };
  const server = await startLoopbackServer(({ url }, response) => {
    if (feed.dropsConnections) return response.destroy();
    const genuine = appImageOf(feed.version);
    // The address may carry a query, hence the search for .yml anywhere in it. A tampered file has
    // one more line than the genuine text whose hash the manifest gives, so the client's checksum
    // fails.
    if (!url?.includes('.yml')) return response.end(feed.tampered ? `${genuine}echo owned\n` : genuine);
    const sha512 = createHash('sha512').update(genuine).digest('base64');
    // JSON is also valid YAML, so the client can parse this manifest, and the settings file below
    // for the same reason.
    response.end(JSON.stringify({ version: feed.version, files: [{ url: 'Ostral-x64.AppImage', sha512 }] }));
  });
  onTestFinished(server.close);

  const appImage = join(homedir(), 'Ostral-x64.AppImage');
  writeFileSync(appImage, appImageOf(runningVersion));
  // The client takes the file to replace from this variable, which the AppImage runtime sets for a
  // real application.
  vi.stubEnv('APPIMAGE', appImage);
  const appUpdateConfigPath = join(homedir(), 'app-update.yml');
  const feedSettings = { provider: 'generic', url: server.url, updaterCacheDirName: 'ostral-updater' };
  writeFileSync(appUpdateConfigPath, JSON.stringify(feedSettings));

  // Does nothing until the client registers its handler through onQuit, which replaces it.
  let onQuit = (_exitCode: number) => {};
  const app: AppAdapter = {
    version: runningVersion,
    name: 'Ostral',
    isPackaged: true,
    appUpdateConfigPath,
    userDataPath: homedir(),
    baseCachePath: join(homedir(), '.cache'),
    whenReady: async () => {},
    relaunch() {},
    quit: () => onQuit(0),
    onQuit(handler) {
      onQuit = handler;
    },
  };
  // Null instead of options makes the client read its feed from the settings file written above.
  const client = new NodeAppImageUpdater(null, app);
  // A differential download would need a block map, and this server offers just the manifest and
  // the whole file.
  client.disableDifferentialDownload = true;
  return { feed, appImage, updates: adaptUpdateClient(client, macUpdater), quit: app.quit };
}
