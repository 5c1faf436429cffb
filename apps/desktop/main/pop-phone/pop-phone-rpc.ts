/*
 * Starts or stops a watcher of now-playing media as a page reports the handset connected or not.
 * The watcher is passed in, so the handler works alike with the native module and with the one
 * that does nothing.
 */
import { createRequire } from 'node:module';
import { join } from 'node:path';
import { ok } from '@ostral/contract/envelope';
import type { PopPhoneRpc } from '@ostral/contract/rpc/pop-phone';
import { z } from 'zod';
import { failureMessage } from '../ipc/failure-message';
import type { Handlers } from '../ipc/handlers';
import { recordEventSpan } from '../telemetry/event-span';

/** Watches the system's now-playing media. Both calls may be repeated. */
interface NowPlayingWatcher {
  start(): void;
  stop(): void;
}

const noopNowPlaying: NowPlayingWatcher = { start() {}, stop() {} };
const connectedParams = z.object({ connected: z.boolean() });

/** The native module is optional: the handset dictates without it. */
export function loadNativeNowPlaying(resourcesDir: string): NowPlayingWatcher {
  try {
    // A compiled .node file cannot be loaded with a plain import, so a require function is made
    // for this ES module.
    return createRequire(import.meta.url)(join(resourcesDir, 'native', 'now-playing.node'));
  } catch (error) {
    // The failure is recorded but not thrown, so callers get a usable watcher either way.
    recordEventSpan('pop_phone.native_module_load', {
      'pop_phone.platform': process.platform,
      message: failureMessage(error, 'Unknown error'),
    });
    return noopNowPlaying;
  }
}

export function createPopPhoneRpcs(watcher: NowPlayingWatcher): Handlers<PopPhoneRpc> {
  return {
    'popPhone.setConnected': async (params) => {
      if (connectedParams.parse(params).connected) watcher.start();
      else watcher.stop();
      return ok();
    },
  };
}
