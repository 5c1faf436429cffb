import { vi } from 'vitest';
import { tempDir } from './temp-dir';

/** An empty home folder for the running test. It lasts until `vi.unstubAllEnvs()`. */
export function freshHome(): string {
  const home = tempDir();
  // The second is what counts on Windows.
  for (const name of ['HOME', 'USERPROFILE']) vi.stubEnv(name, home);
  return home;
}
