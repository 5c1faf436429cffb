/*
 * Schemas that the handlers run on what the settings send, before a service sees it. The larger
 * ones extend a shared target, and an apply schema adds the fingerprints of its preview.
 */
import { z } from 'zod';

const nonEmpty = z.string().min(1);
const scope = z.enum(['workspace', 'global']);
const target = z.object({ workspaceId: nonEmpty, targetScope: scope });
/**
 * Both are required, so a change cannot be applied without the values that a preview handed out.
 */
const fingerprints = { targetFingerprint: nonEmpty, reviewFingerprint: nonEmpty };
const verifyConnection = z.boolean().optional();

export const LocalMcpWorkspaceParams = z.object({ workspaceId: nonEmpty });

/**
 * The address is trimmed before it is measured, so one made of spaces is refused. A missing or
 * unknown transport becomes "auto" instead of an error.
 */
export const LocalMcpHostedUrlCandidateParams = z.object({
  url: z.string().trim().min(1).max(4096),
  transport: z.enum(['auto', 'http', 'sse']).catch('auto'),
});

export const LocalMcpPatchParams = target.extend({
  operation: z.enum(['add', 'remove']),
  key: z.string().optional(),
  configText: z.string().optional(),
  candidateTrust: z.enum(['manual', 'curated', 'protocol_verified']).optional(),
  starterId: z.string().optional(),
});
export const LocalMcpApplyPatchParams = LocalMcpPatchParams.extend({ ...fingerprints, verifyConnection });

export const LocalMcpPreviewTrustedGithubInstallParams = target.extend({
  repo: nonEmpty,
  plannerStreamToken: nonEmpty.optional(),
});
export const LocalMcpApplyTrustedGithubInstallParams = target.extend({
  installId: nonEmpty,
  ...fingerprints,
  inputs: z.record(z.string(), z.string()),
});

export const LocalMcpCredentialMigrationParams = target.extend({ key: nonEmpty });
export const LocalMcpApplyCredentialMigrationParams = LocalMcpCredentialMigrationParams.extend(fingerprints);

/**
 * The fingerprint names the state of the entry that the user saw. An outdated one is answered with
 * a conflict.
 */
const unchangedEntry = target.extend({ key: nonEmpty, configFingerprint: nonEmpty });
export const LocalMcpSetEditToolsDisabledParams = unchangedEntry.extend({ disabled: z.boolean() });
export const LocalMcpStoreCredentialParams = unchangedEntry.extend({
  slot: nonEmpty,
  value: nonEmpty,
  verifyConnection,
});

/**
 * Here the field is `scope`, not `targetScope` as in the requests that change an entry.
 */
export const LocalMcpStartOAuthParams = z.object({ workspaceId: nonEmpty, scope, key: nonEmpty });
export const LocalMcpCheckServerParams = LocalMcpStartOAuthParams.extend({ force: z.boolean().optional() });
