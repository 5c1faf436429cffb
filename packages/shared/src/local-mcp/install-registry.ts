import { mkdir } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import { getErrorCode } from '@ostral/core/errors/error-code';
import { isRecord } from '@ostral/core/json/is-record';
import type { TrustedGithubInstallState } from '@ostral/core/local-mcp/github-install';
import type { LocalMcpScope } from '@ostral/core/local-mcp/inspection';
import type { TrustedGithubInstallPlan } from '@ostral/core/local-mcp/install-plan';
import type { LocalMcpToolSnapshot } from '@ostral/core/local-mcp/server-records';
import { readJsonFileSync } from '../files/read-json';
import { OWNER_DIR_MODE, OWNER_READ_WRITE_MODE, writeJsonAtomically } from './config/owner-files';

const REGISTRY_DIRNAME = '.ostral-mcp-installs';
const TRUSTED_GITHUB_REGISTRY_FILENAME = 'trusted-github-registry.json';

export interface TrustedGithubHealthCheck {
  ok: boolean;
  checkedAt: number;
  toolCount?: number;
  tools?: LocalMcpToolSnapshot[];
  message?: string;
}

/** One install from GitHub. It holds the names of variables, never their values. */
export interface TrustedGithubInstallRecord {
  id: string;
  state: TrustedGithubInstallState;
  workspaceId: string;
  scope: LocalMcpScope;
  serverKey: string;
  targetConfigPath: string;
  registryPath: string;
  createdAt: number;
  updatedAt: number;
  plan: TrustedGithubInstallPlan;
  /** The plan that the user saw, once a repair has replaced it. Another approval starts from this one. */
  reviewedPlan?: TrustedGithubInstallPlan;
  checkoutDir: string;
  cacheDir: string;
  logDir: string;
  launch: { command: string; args: string[]; cwd: string; envKeys: string[] };
  repairAttempts: number;
  lastHealthCheck?: TrustedGithubHealthCheck;
}

type Installs = Map<string, TrustedGithubInstallRecord>;

export function registryPathForTarget(configPath: string): string {
  return join(dirname(configPath), REGISTRY_DIRNAME, TRUSTED_GITHUB_REGISTRY_FILENAME);
}

/** Throws for a file that is missing or no JSON. */
export function readInstalls(registryPath: string): Installs {
  const registry = readJsonFileSync(registryPath);
  const installs = isRecord(registry) && isRecord(registry.installs) ? registry.installs : {};
  // Only `mutateRegistry` writes these records.
  return new Map(Object.entries(installs)) as Installs;
}

/** A damaged registry throws, so that it is never written over. */
export function readRegistry(registryPath: string): Installs {
  try {
    return readInstalls(registryPath);
  } catch (error) {
    if (getErrorCode(error) === 'ENOENT') return new Map();
    throw error;
  }
}

let lastUpdate: Promise<unknown> = Promise.resolve();

/** Updates take turns, so none is lost to another. */
export function mutateRegistry<Result>(
  registryPath: string,
  change: (installs: Installs) => Result,
): Promise<Result> {
  const update = lastUpdate.then(async () => {
    const installs = readRegistry(registryPath);
    const result = change(installs);
    await mkdir(dirname(registryPath), { recursive: true, mode: OWNER_DIR_MODE });
    const registry = { version: 1, installs: Object.fromEntries(installs) };
    await writeJsonAtomically(registryPath, registry, OWNER_READ_WRITE_MODE);
    return result;
  });
  lastUpdate = update.catch(() => undefined);
  return update;
}
