/*
 * Lays a partial metadata change over a sidecar and returns a new object, leaving the given one as
 * it is.
 */
import { pickPresent } from '@ostral/core/records/pick';
import type { OstralSidecar } from '@ostral/shared/sessions/sidecar';

/**
 * The list serves both as the type of a patch and as the filter at run time, so a key missing here
 * is not written.
 */
const PATCHABLE_KEYS = [
  'isFlagged',
  'label',
  'projectId',
  'lastReadMessageId',
  'hasUnread',
  'sharedUrl',
  'sharedId',
  'model',
  'advisorModel',
  'sdkCwd',
  'connectionBinding',
  'isArchived',
  'archivedAt',
  'triggeredBy',
  'effort',
  'contextWindowBeforeCompaction',
  'imageModel',
  'workingDirectory',
  'sourceOverrides',
] as const;

/** A key that is present without a value clears its field. */
export type SessionMetadataPatch = Pick<OstralSidecar, (typeof PATCHABLE_KEYS)[number]> & { name?: string };

export function applyMetadataPatch(sidecar: OstralSidecar, patch: SessionMetadataPatch): OstralSidecar {
  return {
    ...sidecar,
    ...('name' in patch && { customTitle: patch.name }),
    ...pickPresent(patch, PATCHABLE_KEYS),
  };
}
