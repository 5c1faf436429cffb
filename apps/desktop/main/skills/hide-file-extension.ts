import { toErrorMessage } from '@ostral/core/errors/error-message';
import { ipcLog } from '@ostral/shared/logging/logger';
import type { CommandRunner } from '@ostral/shared/process/command-runner';

/** 32 bytes of Finder information, all zero but for the hidden-extension flag 0x0010 in bytes 8 and 9. */
const FINDER_INFO = '0000000000000000001000000000000000000000000000000000000000000000';

/** Makes the macOS Finder show a token by its name alone. Cosmetic, so a failure is only logged. */
export async function hideFileExtension(run: CommandRunner, path: string): Promise<void> {
  try {
    const { exitCode, stderr } = await run('/usr/bin/xattr', [
      '-wx',
      'com.apple.FinderInfo',
      FINDER_INFO,
      path,
    ]);
    if (exitCode !== 0) throw new Error(stderr);
  } catch (error) {
    ipcLog.warn('skills.exportToken: failed to set FinderInfo hidden-extension flag', toErrorMessage(error));
  }
}
