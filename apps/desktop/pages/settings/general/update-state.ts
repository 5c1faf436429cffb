/*
 * Reduces the update info to the one state that the settings row shows. The first matching test
 * wins, so a running check hides even an error or a download.
 */
import type { UpdateInfo } from '@ostral/contract/update-info';

export type UpdateState =
  | { kind: 'idle' | 'checking' | 'manual' }
  | { kind: 'error'; message: string }
  | { kind: 'downloading'; latestVersion: string | null; progress: number }
  | { kind: 'available' | 'ready'; latestVersion: string };

export function deriveUpdateState(info: UpdateInfo | null, isChecking: boolean): UpdateState {
  if (isChecking) return { kind: 'checking' };
  if (!info) return { kind: 'idle' };
  const { downloadState: kind, latestVersion } = info;
  if (info.cannotUpdateItself && !info.available) return { kind: 'manual' };
  if (kind === 'error') return { kind, message: info.error || 'Update failed' };
  if (kind === 'downloading') return { kind, latestVersion, progress: info.downloadProgress };
  // Without a version to name, "available" and "ready" become idle, which keeps latestVersion a
  // string in that variant.
  return (kind === 'available' || kind === 'ready') && latestVersion
    ? { kind, latestVersion }
    : { kind: 'idle' };
}
