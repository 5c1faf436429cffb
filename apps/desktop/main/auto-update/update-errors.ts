/*
 * Turns update failures into advice for the user and into telemetry. Both paths share the test for
 * an unsuitable macOS location, which is reported as a warning because only the user can resolve
 * it.
 */
import type { Attributes } from '@opentelemetry/api';
import { toErrorMessage } from '@ostral/core/errors/error-message';
import { isTransientNetworkError } from '@ostral/core/errors/transient-network';
import { mainLog } from '@ostral/shared/logging/logger';
import { recordError, recordWarning } from '@ostral/shared/telemetry/record-error';

/** macOS cannot replace an application that runs from a disk image or from the downloads folder. */
function isExpectedUpdateEnvironmentError(message: string, platform: NodeJS.Platform): boolean {
  return (
    platform === 'darwin' && /read-only volume|downloads directory|erofs|osstatus error -60006/i.test(message)
  );
}

/**
 * The first match wins, and text that matches nothing is returned unchanged. A read-only volume
 * gives the advice to move the application on macOS, but stays as it is on Linux.
 */
export function formatUpdateErrorMessage(message: string, platform: NodeJS.Platform): string {
  if (isExpectedUpdateEnvironmentError(message, platform))
    return 'Move Ostral to /Applications, relaunch it from /Applications, then try updating again.';
  if (/enospc/i.test(message)) return 'Not enough disk space. Free up space and try again.';
  if (/eperm|eacces/i.test(message)) return 'Permission denied. Try running the app as administrator.';
  return message;
}

export function recordUpdateError(
  error: unknown,
  prefix: string,
  platform: NodeJS.Platform,
  attributes: Attributes,
): void {
  const message = toErrorMessage(error);
  // Network trouble that passes by itself counts as expected too, which keeps it out of the
  // recorded errors.
  const expected = isExpectedUpdateEnvironmentError(message, platform) || isTransientNetworkError(error);
  mainLog.warn(`[auto-update] ${prefix}${expected ? ' (expected)' : ''}: ${message}`);
  if (expected) recordWarning('auto_update.expected_error', error, attributes);
  else recordError(error, attributes);
}
