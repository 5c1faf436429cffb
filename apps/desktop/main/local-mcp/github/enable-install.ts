/*
 * Turns an install that has passed its health check into a live server. It replaces the stored
 * credentials, writes the config entry and marks the record as enabled, in that order. A refused
 * write returns a failure and leaves the record to the caller. The status in the answer comes from
 * the health check already made, not from a new one.
 */
import type { TrustedGithubInstallResult } from '@ostral/core/local-mcp/github-install';
import type { StdioMcpServerConfig } from '@ostral/core/local-mcp/mcp-config';
import { withMcpServer } from '@ostral/shared/local-mcp/config/config-patch';
import { fingerprintLocalMcpRuntimeConfig } from '@ostral/shared/local-mcp/config/fingerprint';
import { writeTargetConfig } from '@ostral/shared/local-mcp/config/guarded-write';
import { prepareCustomMcpCredentialForSlot } from '@ostral/shared/local-mcp/credentials/prepare-credentials';
import type { TrustedGithubInstallRecord } from '@ostral/shared/local-mcp/install-registry';
import { credentialTargetOf, type OpenTarget } from '../changes/open-target';
import type { CredentialWriter } from '../changes/reviewed-patch';
import { inspectWorkspace } from '../workspace';
import { type InstallFailure, mark } from './install-record';
import type { HealthyInstall } from './install-with-repairs';

interface Enabling extends HealthyInstall, CredentialWriter {
  record: TrustedGithubInstallRecord;
  /**
   * Has to be the target as it was read before the install began, because the write is compared
   * with that reading.
   */
  opened: OpenTarget;
  entry: StdioMcpServerConfig;
  inputEnv: Record<string, string>;
}

/** Stores the values that the final plan still needs and writes its entry, unless the file changed meanwhile. */
export async function enableInstall({
  record,
  opened,
  entry,
  inputEnv,
  plan,
  healthCheck,
  credentialService,
}: Enabling): Promise<TrustedGithubInstallResult | InstallFailure> {
  const { workspace, target, read } = opened;
  const credentialTarget = credentialTargetOf(opened, plan.serverKey);
  // A repair can drop an input that the user had filled in for the reviewed plan. Its value is
  // left out here and so is not stored.
  const credentials = Object.entries(inputEnv)
    .filter(([name]) => plan.requiredInputs.some(({ envName }) => envName === name))
    .map(([name, value]) =>
      prepareCustomMcpCredentialForSlot({ ...credentialTarget, slot: `env.${name}`, value }),
    );

  // The new config is built on the earlier reading, so writing it over a file edited since then
  // would lose that edit.
  const written = await writeTargetConfig(read, withMcpServer(read.parsed, plan.serverKey, entry), {
    activity: 'install',
    // The credentials wait for this hook so that an install refused because of a changed file
    // stores nothing.
    async beforeWrite() {
      // An earlier server of this key may have left some behind.
      await credentialService.deleteCredentialsForTarget(credentialTarget);
      // Comes after the delete, which covers the same target and would otherwise take the new
      // values with it.
      await credentialService.storePendingCredentials(credentials);
    },
  });
  if (!written.ok) return { state: 'failed', message: written.message };

  // The launcher refuses a record that is not enabled, so the entry just written cannot start its
  // server before this.
  await mark(record, { state: 'enabled', lastHealthCheck: healthCheck });
  const { checkedAt, toolCount, tools } = healthCheck;
  return {
    installId: record.id,
    state: 'enabled',
    inspection: inspectWorkspace(workspace),
    status: {
      workspaceId: workspace.id,
      scope: target.scope,
      path: target.path,
      key: plan.serverKey,
      configFingerprint: fingerprintLocalMcpRuntimeConfig(entry),
      status: 'connected',
      source: 'manual_check',
      checkedAt,
      toolCount,
      tools,
    },
  };
}
