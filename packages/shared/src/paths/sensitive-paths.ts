import { normalizePath } from './compare-paths';

// Case is ignored because the usual file systems of macOS and Windows ignore it too.
const SENSITIVE_PATH_PATTERNS = [
  /\.ssh\//i,
  /\.gnupg\//i,
  /\.aws\/credentials/i,
  /\.env$/i,
  /\.env\./i,
  /credentials\.json$/i,
  /secrets?\./i,
  /\.pem$/i,
  /\.key$/i,
];

/** Whether a file of this name or place usually holds secrets. Pass the real path. */
export function isSensitivePath(path: string): boolean {
  const normalized = normalizePath(path);
  return SENSITIVE_PATH_PATTERNS.some((pattern) => pattern.test(normalized));
}
