/*
 * Finds the integration for a kind of card in a map that is filled once, when the registry is
 * created.
 */
import type { ActionKind } from './action-card';
import type { ActionCardIntegration } from './integration';

export interface IntegrationRegistry {
  get(kind: ActionKind): ActionCardIntegration | null;
  /** In the order of registration, which is the order in which the agent sees the kinds. */
  list(): readonly ActionCardIntegration[];
  kinds(): readonly ActionKind[];
}

export function createIntegrationRegistry(
  integrations: readonly ActionCardIntegration[],
): IntegrationRegistry {
  const byKind = new Map<ActionKind, ActionCardIntegration>();
  for (const integration of integrations) {
    // Without this check, the second of two would silently replace the first.
    if (byKind.has(integration.kind))
      throw new Error(`ActionCard integration kind already registered: ${integration.kind}`);
    byKind.set(integration.kind, integration);
  }
  // Callers all get this same array, so it is frozen against a push or a sort.
  const list = Object.freeze([...byKind.values()]);
  const kinds = Object.freeze([...byKind.keys()]);
  return Object.freeze({
    get: (kind: ActionKind) => byKind.get(kind) ?? null,
    list: () => list,
    kinds: () => kinds,
  });
}
