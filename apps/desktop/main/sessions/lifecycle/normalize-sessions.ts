/*
 * Repairs stored session metadata while sessions are loaded. Each stored session gets its
 * connection binding checked against the known connections and its context window clamped to what
 * the model allows, and only differences are written back. Sessions are handled one after another
 * within a single telemetry span, which collects an event for each repair and the final count.
 */
import type { Span } from '@opentelemetry/api';
import type { Workspace } from '@ostral/core/config/stored-config';
import { toErrorMessage } from '@ostral/core/errors/error-message';
import type { SessionMetadata } from '@ostral/shared/sessions/session-metadata';
import { withSpan } from '@ostral/shared/telemetry/spans';
import {
  normalizeSessionBinding,
  readConnectionSlugs,
} from '../../session-runtime/launch/normalize-session-binding';
import { clampContextWindowForSession } from '../metadata/model-settings';
import type { SessionContext } from '../session-context';

export interface StoredSession {
  workspace: Workspace;
  metadata: SessionMetadata;
}

/** True when a repair was written. */
async function normalizeSession(
  { store, log }: SessionContext,
  { workspace, metadata }: StoredSession,
  connectionSlugs: ReadonlySet<string>,
  span: Span,
): Promise<boolean> {
  const { connectionBinding, changed, repairReason } = normalizeSessionBinding(metadata, connectionSlugs);
  const storedWindow = metadata.contextWindowBeforeCompaction;
  // Clamped with the repaired binding, not the stored one. A missing or zero window passes through
  // as it is and so never counts as changed.
  const contextWindowBeforeCompaction =
    storedWindow && clampContextWindowForSession({ model: metadata.model, connectionBinding }, storedWindow);
  const isWindowChanged = contextWindowBeforeCompaction !== storedWindow;
  if (!changed && !isWindowChanged) return false;

  const address = { workspaceRootPath: workspace.rootPath, sessionId: metadata.id };
  // A part that needs no repair yields `false` here, so the check below sees only the results of
  // real writes.
  const outcomes = await Promise.all([
    changed && store.persistNormalizedBinding({ ...address, connectionBinding }),
    isWindowChanged &&
      store.persistSessionMetadataPatch({ ...address, updates: { contextWindowBeforeCompaction } }),
  ]);
  if (outcomes.includes('missing_sidecar')) {
    log.warn(
      `No Ostral sidecar for session ${metadata.id} during ${changed ? 'startup' : 'context-window'} normalization`,
    );
    // Nothing was repaired, so the session gets no event and is not counted.
    return false;
  }
  span.addEvent('session.normalized', {
    'session.id': metadata.id,
    'workspace.id': workspace.id,
    'session.repair_reason': repairReason ?? 'none',
    'session.context_window_normalized': isWindowChanged,
  });
  return true;
}

/** Rewrites stored sessions whose connection is gone, whose format is old, or whose window their model cannot have. */
export function normalizeSessionsOnLoad(
  context: SessionContext,
  stored: readonly StoredSession[],
): Promise<void> {
  return withSpan('session.normalize_on_load', {}, async (span) => {
    const connectionSlugs = readConnectionSlugs();
    let count = 0;
    for (const session of stored) {
      // Caught per session, so one failed write does not keep the rest from being repaired.
      try {
        if (await normalizeSession(context, session, connectionSlugs, span)) count += 1;
      } catch (error) {
        context.log.warn(
          `Failed to persist normalized binding for session ${session.metadata.id}: ${toErrorMessage(error)}`,
        );
      }
    }
    span.setAttribute('session.normalized_count', count);
  });
}
