import { existsSync } from 'node:fs';
import type { AppFacet } from '@ostral/host/facets/app';
import { type RunningBuild, resolveRuntimePath } from '../runtime/runtime-paths';

export type LocalMcpRuntimeKey = 'bunBinary' | 'playwrightMcpProfileProxy' | 'githubMcpLauncher';

/** "bunBinary" is the executable that runs helper scripts. It needs `app.scriptRuntime.env` in its environment. */
export function resolveLocalMcpRuntimePath(
  app: RunningBuild & Pick<AppFacet, 'scriptRuntime'>,
  key: LocalMcpRuntimeKey,
): string {
  if (key !== 'bunBinary') return resolveRuntimePath(app, key);
  return existsSync(app.scriptRuntime.command) ? app.scriptRuntime.command : 'bun';
}
