import { execFileSync } from 'node:child_process';
import { join } from 'node:path';
import { E2E_BUILD_DIR } from '@ostral/testkit/app-driver';

/**
 * OSTRAL_E2E_SKIP_BUILD=1 runs the tests against the last build.
 * @public Playwright loads it.
 */
export default function buildApp(): void {
  if (process.env.OSTRAL_E2E_SKIP_BUILD === '1') return;
  execFileSync(process.execPath, [join(import.meta.dirname, '../scripts/build.ts'), '--with-tests'], {
    stdio: 'inherit',
    env: { ...process.env, OSTRAL_BUILD_DIR: E2E_BUILD_DIR },
  });
}
