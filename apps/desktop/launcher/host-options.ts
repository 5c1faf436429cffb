/*
 * Derives the host's options from the folder of the running script. The nearest folder upwards
 * with a `package.json` counts as the application and supplies the version, while resources are
 * looked for under the build folder itself.
 */
import { existsSync, readFileSync } from 'node:fs';
import { dirname, join } from 'node:path';
import type { HostOptions } from '@ostral/host/host-options';
import { getConfigDir } from '@ostral/shared/config/config-dir';
import { mainLog } from '@ostral/shared/logging/logger';

/** `buildDir` is the folder of the running entry script. */
export function readHostOptions(buildDir: string): HostOptions {
  const application = findApplicationDir(buildDir);
  const manifest: { version: string } = JSON.parse(readFileSync(join(application, 'package.json'), 'utf8'));
  return {
    paths: { application, build: buildDir, resources: join(buildDir, 'resources') },
    version: manifest.version,
    getDataFolder: getConfigDir,
    devServerUrl: process.env.VITE_DEV_SERVER_URL || undefined,
    reportFailure: (message, error) => mainLog.error(message, error),
  };
}

function findApplicationDir(dir: string): string {
  if (existsSync(join(dir, 'package.json'))) return dir;
  // At the root of the file system `dirname` returns its argument, so the recursion ends here
  // instead of running forever.
  if (dirname(dir) === dir) throw new Error('The build does not lie inside the application folder');
  return findApplicationDir(dirname(dir));
}
