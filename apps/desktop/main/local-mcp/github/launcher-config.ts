/*
 * Builds the stdio entry that starts a GitHub server through a launcher script, and hashes it
 * together with the plan and the opened file. The entry has to exist first, because the
 * fingerprint takes it as an input. A change to the plan, the file or the entry therefore gives a
 * different fingerprint.
 */
import type { TrustedGithubInstallPlan } from '@ostral/core/local-mcp/install-plan';
import type { StdioMcpServerConfig } from '@ostral/core/local-mcp/mcp-config';
import { hashParts } from '@ostral/shared/local-mcp/config/fingerprint';
import { fingerprintTarget } from '@ostral/shared/local-mcp/config/guarded-write';
import { formatJson } from '@ostral/shared/local-mcp/config/owner-files';
import { buildCustomMcpCredentialReference } from '@ostral/shared/local-mcp/credentials/credential-reference';
import { registryPathForTarget } from '@ostral/shared/local-mcp/install-registry';
import type { StarterRuntime } from '../changes/materialize-starter';
import { credentialTargetOf, type OpenTarget } from '../changes/open-target';

export type LauncherRuntime = Required<StarterRuntime>;

/** The entry for "mcp.json". It names the install and its credentials; the registry says what runs. */
export function buildLauncherConfig(
  { installId, serverKey, requiredInputs }: TrustedGithubInstallPlan,
  opened: OpenTarget,
  runtime: LauncherRuntime,
): StdioMcpServerConfig {
  // Copied because the loop below adds keys, which must not end up in the runtime's own object.
  const env = { ...runtime.scriptRuntimeEnv };
  // An input with envName TOKEN gets a reference built from `env.TOKEN`, not a value. It replaces
  // a runtime variable of the same name.
  for (const { envName } of requiredInputs)
    env[envName] = buildCustomMcpCredentialReference(credentialTargetOf(opened, serverKey), `env.${envName}`);
  const registryPath = registryPathForTarget(opened.target.path);
  return {
    type: 'stdio',
    command: runtime.resolveRuntimePath('bunBinary'),
    args: [
      runtime.resolveRuntimePath('githubMcpLauncher'),
      '--install-id',
      installId,
      '--registry',
      registryPath,
    ],
    ...(Object.keys(env).length > 0 && { env }),
  };
}

/** Binds an approval to the file, the plan and the entry that were shown. */
export function fingerprintReview(
  plan: TrustedGithubInstallPlan,
  { target, read }: OpenTarget,
  entry: StdioMcpServerConfig,
): string {
  // The order of the parts is part of the result. A target without a workspace still fills its
  // slot, so later parts keep their positions.
  return hashParts(
    'trusted-github-mcp-review-v1',
    target.scope,
    target.path,
    target.workspaceId ?? '',
    fingerprintTarget(read),
    formatJson(plan),
    formatJson(entry),
  );
}
