import { createHash } from 'node:crypto';
import { computeFingerprintInput } from '@ostral/core/errors/fingerprint-input';

function fingerprintInput(error: Error): string {
  try {
    return computeFingerprintInput(error);
  } catch {
    return `${error.name}:${String(error.message).split('\n', 1)[0]}`;
  }
}

/** The key by which the telemetry backend groups like errors. */
export function generateExceptionFingerprint(error: Error): string {
  return createHash('md5').update(fingerprintInput(error)).digest('hex');
}
