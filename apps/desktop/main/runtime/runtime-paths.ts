import { existsSync } from 'node:fs';
import { join } from 'node:path';
import type { AppFacet } from '@ostral/host/facets/app';
import { mainLog } from '@ostral/shared/logging/logger';
import { recordError } from '@ostral/shared/telemetry/record-error';

export type RunningBuild = Pick<AppFacet, 'paths' | 'platform' | 'isPackaged'>;

interface PathDefinition {
  /** `vendor` holds the executables that a packaged build keeps outside its archive. */
  root: 'resources' | 'vendor';
  path: string;
  windowsPath?: string;
  windowsOnly?: true;
}

const ALL_PATHS = {
  attachmentWorker: { root: 'resources', path: 'scripts/attachment-worker.js' },
  chromeMcpProxy: { root: 'resources', path: 'scripts/chrome-mcp-proxy.js' },
  chromeToolsCache: { root: 'resources', path: 'chrome-tools-cache.json' },
  engineReaper: { root: 'resources', path: 'scripts/engine-reaper.js' },
  githubMcpLauncher: { root: 'resources', path: 'scripts/github-mcp-launcher.js' },
  playwrightMcpProfileProxy: { root: 'resources', path: 'scripts/playwright-mcp-profile-proxy.js' },
  activeWindowHelperBinary: { root: 'resources', path: 'native/window-reader' },
  claudeAgentBinary: { root: 'vendor', path: 'claude/claude', windowsPath: 'claude/claude.exe' },
  portableGitRoot: { root: 'vendor', path: 'portable-git', windowsOnly: true },
  gitBash: { root: 'vendor', path: 'portable-git/bin/bash.exe', windowsOnly: true },
  gitCmdDir: { root: 'vendor', path: 'portable-git/cmd', windowsOnly: true },
} satisfies Record<string, PathDefinition>;

type RuntimePathKey = keyof typeof ALL_PATHS;

/** Where a shipped file lies in the running build. Helper scripts are run with `host.app.scriptRuntime`. */
export function resolveRuntimePath(
  { paths, platform, isPackaged }: RunningBuild,
  key: RuntimePathKey,
): string {
  if (!['darwin', 'linux', 'win32'].includes(platform))
    throw new Error(`Unsupported desktop platform: ${platform}`);
  const { root, path, windowsPath = path, windowsOnly }: PathDefinition = ALL_PATHS[key];
  if (windowsOnly && platform !== 'win32')
    throw new Error(`Desktop runtime path ${key} is not available on ${platform}`);
  const vendor = isPackaged
    ? join(paths.packageResources, 'runtime/vendor')
    : join(paths.application, 'vendor');
  return join(root === 'vendor' ? vendor : paths.resources, platform === 'win32' ? windowsPath : path);
}

function reportMissing(build: RunningBuild, key: RuntimePathKey, path: string, description?: string): Error {
  const error = new Error(
    `Desktop runtime path missing for ${key}: ${path}${description ? ` (${description})` : ''}`,
  );
  mainLog.warn(error.message);
  recordError(error, {
    'error.type': 'subprocess_bootstrap_failed',
    'desktop_runtime.key': key,
    'desktop_runtime.path': path,
    'desktop_runtime.packaged': build.isPackaged,
    'os.platform': build.platform,
  });
  return error;
}

/** For a file that its user can do without: a missing one is reported, and gives nothing. */
export function findRuntimePath(build: RunningBuild, key: RuntimePathKey): string | undefined {
  const path = resolveRuntimePath(build, key);
  if (existsSync(path)) return path;
  reportMissing(build, key, path);
  return undefined;
}

export function requireRuntimePath(build: RunningBuild, key: RuntimePathKey, description: string): string {
  const path = resolveRuntimePath(build, key);
  if (!existsSync(path)) throw reportMissing(build, key, path, description);
  return path;
}
