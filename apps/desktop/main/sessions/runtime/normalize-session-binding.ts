/*
 * Turns the connection data of a stored session into one current binding and says whether the
 * record has to be written again. The starting point is the stored binding, or one inferred from
 * the legacy fields. It then passes a single repair step that looks its slug up among the
 * configured connections. The legacy fields in the result are derived from the repaired binding,
 * so the two forms agree.
 */
import {
  CURRENT_SESSION_SCHEMA_VERSION,
  getSelectedSessionConnectionSlug,
  inferSessionBindingFromLegacyFields,
  type LegacyConnectionFields,
  type SessionBinding,
  sessionBindingToLegacyFields,
} from '@ostral/core/sessions/session-binding';
import { getDefaultLlmConnection, getLlmConnection } from '@ostral/shared/config/llm-connections';

type RepairReason =
  'orphaned_bound_slug' | 'orphaned_preferred_slug' | 'legacy_locked_missing_slug' | 'schema_upgrade';

export interface NormalizedSessionBinding {
  sessionSchemaVersion: number;
  connectionBinding: SessionBinding;
  compatibility: LegacyConnectionFields;
  /** Whether the stored record must be rewritten. */
  changed: boolean;
  repairReason?: RepairReason;
}

type StoredBinding = LegacyConnectionFields & {
  connectionBinding?: SessionBinding;
  sessionSchemaVersion?: number;
};

function repairBinding(
  session: StoredBinding,
  start: SessionBinding,
): { binding: SessionBinding; reason?: RepairReason } {
  // Tested before the starting binding is looked at, so it decides even where a connectionBinding
  // is stored. The default is taken only if its connection exists; otherwise the session inherits.
  if (session.connectionLocked && !session.llmConnection) {
    const slug = getDefaultLlmConnection();
    const binding: SessionBinding =
      slug && getLlmConnection(slug) ? { kind: 'bound', slug } : { kind: 'inherited' };
    return { binding, reason: 'legacy_locked_missing_slug' };
  }
  // A preferred slug without a connection, for example, becomes inherited with the reason
  // orphaned_preferred_slug.
  if (start.kind !== 'inherited' && !getLlmConnection(start.slug)) {
    return { binding: { kind: 'inherited' }, reason: `orphaned_${start.kind}_slug` };
  }
  return { binding: start };
}

/** Reads a stored binding of any age, and repairs one whose connection no longer exists. Writes nothing. */
export function normalizeSessionBinding(session: StoredBinding): NormalizedSessionBinding {
  const start = session.connectionBinding ?? inferSessionBindingFromLegacyFields(session);
  const { binding, reason } = repairBinding(session, start);
  const isOutdated = session.sessionSchemaVersion !== CURRENT_SESSION_SCHEMA_VERSION;
  // Compares kind and slug, not object identity, because a repair can build a new object that
  // equals the start.
  const isRepaired =
    binding.kind !== start.kind ||
    getSelectedSessionConnectionSlug(binding) !== getSelectedSessionConnectionSlug(start);
  return {
    sessionSchemaVersion: CURRENT_SESSION_SCHEMA_VERSION,
    connectionBinding: binding,
    compatibility: sessionBindingToLegacyFields(binding),
    changed: isOutdated || isRepaired || !session.connectionBinding,
    repairReason: reason ?? (isOutdated ? 'schema_upgrade' : undefined),
  };
}
