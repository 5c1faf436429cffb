/*
 * Brings a stored session binding, old or new, to the current schema and checks it against the
 * connections that exist. The binding is taken from the record or inferred from its legacy fields,
 * then repaired, and finally compared with its starting point to tell whether the record needs
 * saving. The caller does the saving.
 */
import {
  CURRENT_SESSION_SCHEMA_VERSION,
  getSelectedSessionConnectionSlug,
  inferSessionBindingFromLegacyFields,
  type LegacyConnectionFields,
  type SessionBinding,
  sessionBindingToLegacyFields,
} from '@ostral/core/sessions/session-binding';
import { getDefaultLlmConnection, getLlmConnections } from '@ostral/shared/config/llm-connections';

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

export type StoredBinding = LegacyConnectionFields & {
  connectionBinding?: SessionBinding;
  sessionSchemaVersion?: number;
};

export function readConnectionSlugs(): ReadonlySet<string> {
  return new Set(getLlmConnections().map(({ slug }) => slug));
}

function repairBinding(
  session: StoredBinding,
  start: SessionBinding,
  connectionSlugs: ReadonlySet<string>,
): { binding: SessionBinding; reason?: RepairReason } {
  // This case comes first and disregards `start`: the record says that it is locked, but not to
  // what. The default connection takes the place if it still exists, otherwise the session goes
  // back to inheriting.
  if (session.connectionLocked && !session.llmConnection) {
    const slug = getDefaultLlmConnection();
    const binding: SessionBinding =
      slug && connectionSlugs.has(slug) ? { kind: 'bound', slug } : { kind: 'inherited' };
    return { binding, reason: 'legacy_locked_missing_slug' };
  }
  // A preferred slug 'old' that is no longer configured becomes inherited, with the reason
  // 'orphaned_preferred_slug'.
  if (start.kind !== 'inherited' && !connectionSlugs.has(start.slug)) {
    return { binding: { kind: 'inherited' }, reason: `orphaned_${start.kind}_slug` };
  }
  return { binding: start };
}

/**
 * Reads a stored binding of any age, and repairs one whose connection no longer exists. Writes nothing.
 * For many sessions pass `connectionSlugs`, which otherwise costs each a read of the configuration.
 */
export function normalizeSessionBinding(
  session: StoredBinding,
  connectionSlugs = readConnectionSlugs(),
): NormalizedSessionBinding {
  const start = session.connectionBinding ?? inferSessionBindingFromLegacyFields(session);
  const { binding, reason } = repairBinding(session, start, connectionSlugs);
  const isOutdated = session.sessionSchemaVersion !== CURRENT_SESSION_SCHEMA_VERSION;
  // Compared by value, because a repair can give a reason and still arrive at the binding it
  // started from.
  const isRepaired =
    binding.kind !== start.kind ||
    getSelectedSessionConnectionSlug(binding) !== getSelectedSessionConnectionSlug(start);
  // A record without a binding of its own counts as changed even at the current version, and then
  // may have no reason. A repair's reason takes precedence over 'schema_upgrade' when both apply.
  return {
    sessionSchemaVersion: CURRENT_SESSION_SCHEMA_VERSION,
    connectionBinding: binding,
    compatibility: sessionBindingToLegacyFields(binding),
    changed: isOutdated || isRepaired || !session.connectionBinding,
    repairReason: reason ?? (isOutdated ? 'schema_upgrade' : undefined),
  };
}
