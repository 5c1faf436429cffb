import { appendFileSync, writeFileSync } from 'node:fs';
import type { Host } from '@ostral/host/host';
import { mainLog } from '@ostral/shared/logging/logger';
import type { LaunchSettings } from './launch-settings';

const QUIT_DELAY_MS = 250;

/** Lets a script outside see how far a start got. Does nothing unless the launch asked for it. */
export class SmokeRun {
  constructor(
    private readonly host: Pick<Host, 'app' | 'channels'>,
    private readonly settings: LaunchSettings['smoke'],
  ) {}

  trace(message: string, details?: unknown): void {
    if (!this.settings.traceFile) return;
    const text = details instanceof Error ? (details.stack ?? details.message) : JSON.stringify(details);
    try {
      appendFileSync(
        this.settings.traceFile,
        `${new Date().toISOString()} ${message}${text ? ` ${text}` : ''}\n`,
      );
    } catch {
      // The trace must not change the outcome of the run that it describes.
    }
  }

  /** Quits once a page says that it has mounted and `started` has resolved; fails when no page does. */
  quitAfterBeacon(started: Promise<void>): void {
    const { quitAfterInit, sentinelFile, beaconTimeoutMs } = this.settings;
    if (!quitAfterInit || !sentinelFile) return;
    const { app, channels } = this.host;
    const timeout = setTimeout(() => {
      this.trace('startup.renderer-beacon-timeout', { smokeRendererBeaconTimeoutMs: beaconTimeoutMs });
      mainLog.error(
        `Renderer beacon not received within ${beaconTimeoutMs}ms — renderer likely failed to mount`,
      );
      app.exit(1);
    }, beaconTimeoutMs);
    const stopListening = channels.on('RENDERER_SMOKE_BEACON', async () => {
      stopListening();
      clearTimeout(timeout);
      this.trace('startup.renderer-beacon-received');
      // A page can mount before the session runtime has failed.
      await started;
      try {
        this.writeSentinel();
      } catch (error) {
        this.trace('startup.sentinel-write-failed', error);
        return app.exit(1);
      }
      mainLog.info('Renderer beacon received — quitting smoke session');
      this.quitSoon('startup.quit-after-init');
    });
  }

  quitSoon(tracePoint: string): void {
    this.trace(tracePoint);
    setTimeout(() => this.host.app.quit(), QUIT_DELAY_MS);
  }

  markInitialized(): void {
    this.trace('startup.initialized');
    if (!this.settings.quitAfterInit) this.writeSentinel();
  }

  private writeSentinel(): void {
    const smokeSentinelFile = this.settings.sentinelFile;
    if (!smokeSentinelFile) return;
    writeFileSync(smokeSentinelFile, 'initialized\n');
    this.trace('startup.sentinel-written', { smokeSentinelFile });
  }
}
