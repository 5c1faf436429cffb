/*
 * Builds the part of a sidecar that both legacy migrations share; each lays its own fields over
 * the result. One key list serves as the type of the legacy fields and as the filter that copies
 * them, so a key added there changes both.
 */
import { pickDefined } from '@ostral/core/records/pick';
import {
  localSdkTranscriptState,
  OSTRAL_SIDECAR_VERSION,
  type OstralSidecar,
  stripLegacyTokenUsageContextWindow,
} from '../sidecar';

const CARRIED_KEYS = [
  'sdkSessionId',
  'sdkCwd',
  'createdAt',
  'lastUsedAt',
  'lastMessageAt',
  'preview',
  'messageCount',
  'lastMessageRole',
  'lastFinalMessageId',
  'hasUnread',
  'lastReadMessageId',
  'isFlagged',
  'label',
  'projectId',
  'isArchived',
  'archivedAt',
  'hidden',
  'triggeredBy',
  'connectionBinding',
  'workingDirectory',
  'sourceOverrides',
  'sharedUrl',
  'sharedId',
  'model',
  'advisorModel',
  'effort',
  'contextWindowBeforeCompaction',
  'imageModel',
  'tokenUsage',
] as const;

/** The metadata that both older formats hold under the sidecar's own names. */
export type LegacyFields = Pick<OstralSidecar, (typeof CARRIED_KEYS)[number]>;

/**
 * `tokenUsage` has to follow the spread, to replace the carried value: `{ inputTokens: 1,
 * contextWindow: 9 }` ends up as `{ inputTokens: 1 }`.
 */
export function buildSidecar(sessionId: string, fields: LegacyFields): OstralSidecar {
  return {
    sidecarVersion: OSTRAL_SIDECAR_VERSION,
    sessionId,
    ...pickDefined(fields, CARRIED_KEYS),
    tokenUsage: stripLegacyTokenUsageContextWindow(fields.tokenUsage),
    transcriptState: localSdkTranscriptState(),
  };
}
