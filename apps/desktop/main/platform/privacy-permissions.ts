import { readdir } from 'node:fs/promises';
import { homedir } from 'node:os';
import { join } from 'node:path';
import { withSpan } from '@ostral/shared/telemetry/spans';

const PRIVACY_PANE = 'x-apple.systempreferences:com.apple.preference.security?Privacy_';

/** The panes of the macOS System Settings on which each permission is granted. */
export const PRIVACY_PANES = {
  fullDiskAccess: `${PRIVACY_PANE}AllFiles`,
  accessibility: `${PRIVACY_PANE}Accessibility`,
  screenRecording: `${PRIVACY_PANE}ScreenCapture`,
};

/** macOS offers no query for this, but protects Safari's folder with it. Never prompts and never fails. */
export function probeFullDiskAccess(platform: NodeJS.Platform = process.platform): Promise<boolean> {
  return withSpan('rpc.platform.fullDiskAccess', { 'fda.platform': platform }, async (span) => {
    if (platform !== 'darwin') {
      span.setAttribute('fda.skipped', true);
      return true;
    }
    const path = join(homedir(), 'Library', 'Safari');
    const failure = await readdir(path).then(() => undefined, String);
    span.setAttributes({ 'fda.path': path, 'fda.granted': !failure, 'fda.error': failure });
    return !failure;
  });
}
