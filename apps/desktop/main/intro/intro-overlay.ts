import { join } from 'node:path';
import type { Rectangle } from '@ostral/contract/rectangle';
import { sleep } from '@ostral/core/async/delay';
import type { HostWindow } from '@ostral/host/facets/windows';
import type { Host } from '@ostral/host/host';
import { getConfigDir } from '@ostral/shared/config/config-dir';
import { readSettingsFile } from '@ostral/shared/config/settings-file';
import { atomicWriteJsonSync } from '@ostral/shared/files/atomic-write';
import { windowLog } from '@ostral/shared/logging/logger';
import { z } from 'zod';
import type { WindowManager } from '../window/window-manager';

/** The overlay's last frame stays while the sign-in window fades in beneath it. */
const OVERLAY_HOLD_MS = 1500;

/** The film takes about twenty seconds. */
const FILM_LIMIT_MS = 60_000;

const rectangleSchema = z.object({ x: z.number(), y: z.number(), width: z.number(), height: z.number() });

const statePath = () => join(getConfigDir(), 'intro-state.json');

export function hasShownOnboardingIntro(): boolean {
  return readSettingsFile(statePath())?.hasShownOnboardingIntro === true;
}

function markOnboardingIntroShown(): void {
  try {
    atomicWriteJsonSync(
      statePath(),
      { hasShownOnboardingIntro: true },
      { createParents: true, trailingNewline: false },
    );
  } catch (error) {
    windowLog.warn('The intro will play again, because its state was not saved:', error);
  }
}

/** The first-run intro across the primary display, and its hand-over to the sign-in window. */
export class IntroOverlay {
  private overlay: HostWindow | undefined;

  constructor(
    private readonly host: Host,
    private readonly windowManager: Pick<WindowManager, 'createLoginWindow' | 'hasWindows'>,
  ) {}

  registerChannels(): void {
    this.host.channels.handle('INTRO_SHOW', () => this.show());
    this.host.channels.handle('INTRO_HANDOFF', (_sender, card) => this.handOver(rectangleSchema.parse(card)));
  }

  isPlaying(): boolean {
    return this.overlay?.isDestroyed() === false;
  }

  show(): void {
    if (this.isPlaying()) {
      this.overlay?.focus();
      return;
    }
    const { bounds, workArea } = this.host.displays.getPrimary();
    const topInset = workArea.y - bounds.y;
    const bottomInset = bounds.height - (topInset + workArea.height);
    const query = {
      intro: 'overlay',
      topInset: String(Math.round(topInset)),
      bottomInset: String(Math.round(bottomInset)),
      platform: this.host.app.platform,
      ...(!this.host.windows.supportsTransparency && { opaque: '1' }),
    };
    const overlay = this.host.windows.createOverlay({ page: { name: 'intro', query }, bounds });
    overlay.on('readyToShow', () => overlay.show());
    // The intro is an ornament: without a page it is an unseen window that takes every click on the screen.
    const giveUp = () => overlay.destroy();
    const limit = setTimeout(giveUp, FILM_LIMIT_MS).unref();
    overlay.on('loadFailed', giveUp);
    overlay.on('crashed', giveUp);
    overlay.on('closed', () => {
      clearTimeout(limit);
      // Whoever closes it halfway wants to go on, not to end the application.
      if (!hasShownOnboardingIntro() && !this.windowManager.hasWindows())
        this.windowManager.createLoginWindow();
    });
    this.overlay = overlay;
  }

  /** `card` is where the intro's last frame shows the sign-in card, relative to the primary display. */
  private async handOver(card: Rectangle): Promise<void> {
    const display = this.host.displays.getPrimary().bounds;
    const bounds = {
      x: Math.round(display.x + card.x),
      y: Math.round(display.y + card.y),
      width: Math.round(card.width),
      height: Math.round(card.height),
    };
    const existing = this.host.windows.getAll().find((window) => window !== this.overlay);
    if (existing) {
      existing.setBounds(bounds);
      existing.focus();
    } else {
      const login = this.windowManager.createLoginWindow({ bounds });
      await new Promise<void>((resolve) => {
        login.on('readyToShow', resolve);
        login.on('closed', resolve);
      });
    }
    markOnboardingIntroShown();
    await sleep(OVERLAY_HOLD_MS);
    this.overlay?.close();
  }
}
