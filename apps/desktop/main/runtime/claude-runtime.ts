import { existsSync } from 'node:fs';
import { join } from 'node:path';
import { toErrorMessage } from '@ostral/core/errors/error-message';
import { mainLog } from '@ostral/shared/logging/logger';
import { resolvePackageFile } from './package-file';
import { type RunningBuild, requireRuntimePath } from './runtime-paths';

const SDK_PACKAGE = '@anthropic-ai/claude-agent-sdk';

export interface ClaudeRuntimeConfig {
  /** Absent when the SDK is left to find its own executable. */
  pathToClaudeCodeExecutable?: string;
  diagnostics:
    | { mode: 'packaged'; claudeBinaryPath: string }
    | { mode: 'dev'; resolution: 'ostral-glibc-preferred' | 'sdk-auto'; claudeBinaryPath?: string };
}

function nativePackages(platform: NodeJS.Platform): string[] {
  const name = `${SDK_PACKAGE}-${platform}-${process.arch}`;
  if (platform === 'linux') return [name, `${name}-musl`];
  return platform === 'darwin' || platform === 'win32' ? [name] : [];
}

function findInstalledEngine({ paths, platform }: RunningBuild): string | undefined {
  let sdkManifest: string;
  try {
    sdkManifest = resolvePackageFile(`${SDK_PACKAGE}/package.json`, join(paths.application, 'package.json'));
  } catch (error) {
    mainLog.warn(`[claude-runtime] ${SDK_PACKAGE} was not found:`, error);
    return undefined;
  }
  for (const name of nativePackages(platform)) {
    try {
      const path = resolvePackageFile(
        `${name}/${platform === 'win32' ? 'claude.exe' : 'claude'}`,
        sdkManifest,
      );
      if (existsSync(path)) return path;
      mainLog.warn(`[claude-runtime] ${name} resolves to a missing file: ${path}`);
    } catch (error) {
      mainLog.info(`[claude-runtime] ${name} is not installed: ${toErrorMessage(error).slice(0, 120)}`);
    }
  }
  return undefined;
}

/** Chooses the agent engine's executable. Throws when a packaged build lacks its own. */
export function resolveClaudeRuntimeForMain(build: RunningBuild): ClaudeRuntimeConfig {
  if (build.isPackaged) {
    const path = requireRuntimePath(build, 'claudeAgentBinary', 'Claude Agent SDK native CLI binary');
    return { pathToClaudeCodeExecutable: path, diagnostics: { mode: 'packaged', claudeBinaryPath: path } };
  }
  const path = findInstalledEngine(build);
  mainLog.info(`[claude-runtime] Using ${path ?? "the SDK's own resolution"}`);
  return {
    pathToClaudeCodeExecutable: path,
    diagnostics: {
      mode: 'dev',
      resolution: path ? 'ostral-glibc-preferred' : 'sdk-auto',
      claudeBinaryPath: path,
    },
  };
}
