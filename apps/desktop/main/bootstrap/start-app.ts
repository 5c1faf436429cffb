import { assertUniqueIpcChannels, IPC_CHANNELS } from '@ostral/contract/channels';
import type { Host } from '@ostral/host/host';
import { setBundledAssetsRoot } from '@ostral/shared/paths/bundled-assets';
import { z } from 'zod';
import type { BackendConfig } from '../backend/backend-config';

/** The main process's entry. */
export async function startApp(host: Host, backend: BackendConfig): Promise<void> {
  const { app, channels, windows, shell } = host;
  app.setName(process.env.OSTRAL_APP_NAME || (app.isPackaged ? 'Ostral' : 'Ostral Dev'));
  setBundledAssetsRoot(app.paths.build);
  if (!(await app.requestSingleInstanceLock())) return app.quit();
  app.on('secondInstance', () => windows.getAll()[0]?.focus());
  app.on('allWindowsClosed', () => app.quit());
  await app.whenReady();

  assertUniqueIpcChannels(Object.entries(IPC_CHANNELS));
  channels.handle('GET_WINDOW_MODE', () => 'main' as const);
  channels.handle('OPEN_URL', (_sender, url) =>
    shell.openExternal(z.url({ protocol: /^https?$/ }).parse(url)),
  );
  await fetch(`${backend.backendUrl}/_health`);

  const window = windows.create({ page: { name: 'index' }, width: 1400, height: 900 });
  window.on('readyToShow', () => window.show());
}
