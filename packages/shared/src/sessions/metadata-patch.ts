import { type SessionFields, sessionFieldChanges } from '@ostral/core/sessions/session-fields';
import type { OstralSidecar } from './sidecar';

/** A key that is present without a value clears its field, if that can be cleared. */
export interface SessionMetadataPatch extends SessionFields {
  name?: string;
  sdkCwd?: string;
}

export function applyMetadataPatch(sidecar: OstralSidecar, patch: SessionMetadataPatch): OstralSidecar {
  return {
    ...sidecar,
    ...sessionFieldChanges(patch),
    customTitle: patch.name ?? sidecar.customTitle,
    sdkCwd: patch.sdkCwd ?? sidecar.sdkCwd,
  };
}
