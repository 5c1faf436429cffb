/*
 * Builds the registry record that follows an install from its review to being enabled or failed,
 * and saves each change of state. A plan becomes a record through recordFromPlan, and later
 * changes go through mark, which markFailure uses as well. The record passed to mark is not
 * modified, so a caller that needs the new fields has to use the one it returns.
 */
import { dirname, join } from 'node:path';
import type { TrustedGithubFailureState } from '@ostral/core/local-mcp/github-install';
import type {
  RequiredInput,
  TrustedGithubInstallPlan,
  TrustedGithubRepo,
} from '@ostral/core/local-mcp/install-plan';
import { hashParts } from '@ostral/shared/local-mcp/config/fingerprint';
import {
  mutateRegistry,
  registryPathForTarget,
  type TrustedGithubInstallRecord,
} from '@ostral/shared/local-mcp/install-registry';
import type { OpenTarget } from '../changes/open-target';

export interface InstallFailure {
  state: TrustedGithubFailureState;
  message: string;
}

/** The same commit gets the same id, unless an install that must be left alone has it. */
export function createTrustedGithubInstallId(
  { fullName, commitSha }: TrustedGithubRepo,
  isTaken: (id: string) => boolean,
): string {
  const base = `tgmcp_${hashParts('trusted-github-mcp-install-v1', fullName, commitSha).slice(0, 24)}`;
  let id = base;
  // When the plain id is taken, the copies are tried in turn: first the id with -2, then with -3.
  for (let copy = 2; isTaken(id); copy++) id = `${base}-${copy}`;
  return id;
}

export function launchOf(
  { launch: { command, args, cwd = '.' }, requiredInputs, optionalEnvNames = [] }: TrustedGithubInstallPlan,
  checkoutDir: string,
): TrustedGithubInstallRecord['launch'] {
  // Holds names and no values. Sorting makes the list independent of the order in which the plan
  // gives them.
  const envKeys = [...requiredInputs.map(({ envName }) => envName), ...optionalEnvNames].sort();
  return { command, args, cwd: join(checkoutDir, cwd), envKeys };
}

export function recordFromPlan(
  plan: TrustedGithubInstallPlan,
  { workspace, target }: OpenTarget,
): TrustedGithubInstallRecord {
  // The install's folders lie beside the registry file in a folder named after the id. Two ids
  // therefore have separate checkouts, and reusing an id reuses its folder.
  const registryPath = registryPathForTarget(target.path);
  const installRoot = join(dirname(registryPath), plan.installId);
  const checkoutDir = join(installRoot, 'checkout');
  return {
    id: plan.installId,
    state: 'needs_approval',
    workspaceId: workspace.id,
    scope: target.scope,
    serverKey: plan.serverKey,
    targetConfigPath: target.path,
    registryPath,
    createdAt: plan.createdAt,
    updatedAt: plan.createdAt,
    plan,
    checkoutDir,
    cacheDir: join(installRoot, 'cache'),
    logDir: join(installRoot, 'logs'),
    launch: launchOf(plan, checkoutDir),
    repairAttempts: 0,
  };
}

/** Lays fields over the stored record, and answers the result. */
export function mark(
  record: TrustedGithubInstallRecord,
  fields: Partial<TrustedGithubInstallRecord>,
): Promise<TrustedGithubInstallRecord> {
  return mutateRegistry(record.registryPath, (installs) => {
    // The stored record goes first so that fields saved by an earlier mark survive, and the
    // caller's copy serves only if the registry has none. A field given as undefined still
    // overwrites, which is how reviewedPlan is cleared. The time comes last, so no field can
    // replace it.
    const next = { ...(installs.get(record.id) ?? record), ...fields, updatedAt: Date.now() };
    installs.set(record.id, next);
    return next;
  });
}

export async function markFailure(
  record: TrustedGithubInstallRecord,
  { state, message }: InstallFailure,
): Promise<void> {
  // Replaces the whole health check, so the tools of an earlier successful one do not remain
  // beside the failure.
  await mark(record, { state, lastHealthCheck: { ok: false, checkedAt: Date.now(), message } });
}

/**
 * The ending completes the sentence and brings its own punctuation: the label "Database" with "."
 * gives "Database is required."
 */
export function missingInputFailure({ kind, label }: RequiredInput, ending: string): InstallFailure {
  return {
    state: kind === 'secret' ? 'needs_auth' : 'needs_config',
    message: `${label} is required${ending}`,
  };
}
