import { Emitter } from '@ostral/host/emitter';
import type { ActivatedApplication, FloatingWindow } from '@ostral/host/facets/floating-windows';
import type { ActiveWindow } from '@ostral/host/facets/window-reader';
import type { OverlayOptions } from '@ostral/host/facets/windows';
import type { Host } from '@ostral/host/host';

const ONE_PIXEL_PNG =
  'iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNkYPhfDwAChwGA60e6kgAAAABJRU5ErkJggg==';

/** The other applications on a Mac's screen, as a test sets them. Both permissions are granted at first. */
export class ScriptedForeground extends Emitter<{ activated: [application: ActivatedApplication] }> {
  activeWindow: ActiveWindow | null = null;
  windowText = '';
  cursor = { x: 0, y: 0 };
  trusted = true;

  facets(create: (options: OverlayOptions) => FloatingWindow) {
    return {
      floatingWindows: {
        create,
        getCursorPosition: () => this.cursor,
        onApplicationActivated: (listener) => this.on('activated', listener),
      },
      windowReader: {
        readActiveWindow: async () => this.activeWindow,
        readWindowText: async () => ({
          text: this.windowText,
          truncated: false,
          nodesVisited: 1,
          elapsedMs: 0,
        }),
      },
      privacy: { isAccessibilityTrusted: () => this.trusted, getScreenRecordingStatus: () => 'granted' },
      capture: { captureWindow: async () => Buffer.from(ONE_PIXEL_PNG, 'base64') },
    } satisfies Partial<Host>;
  }
}
