/*
 * Ties a feature that users see to the local gates behind it, and answers from a configuration
 * record whether those gates are all on. The answer rests on the record alone, since the check
 * made for each gate reads no environment variable.
 */
import {
  isLocalFeatureGateEnabledFromConfig,
  type LocalFeatureGateConfig,
  type LocalFeatureGateId,
} from './local-feature-gates';

export const FEATURE_CAPABILITY_IDS = ['tasks.home'] as const;
export type FeatureCapabilityId = (typeof FEATURE_CAPABILITY_IDS)[number];

/** A feature as the user sees it, named by the gates that must all be on. */
export interface FeatureCapabilityDefinition {
  owner: string;
  description: string;
  gates: readonly LocalFeatureGateId[];
}

const FEATURE_CAPABILITIES: Record<FeatureCapabilityId, FeatureCapabilityDefinition> = {
  'tasks.home': {
    owner: 'tasks',
    description: 'Todo/tasks home routes, resources, and MCP surface.',
    gates: ['tasksAlpha'],
  },
};

export function getFeatureCapabilityDefinition(id: FeatureCapabilityId): FeatureCapabilityDefinition {
  return FEATURE_CAPABILITIES[id];
}

export function isFeatureCapabilityEnabledFromConfig(
  id: FeatureCapabilityId,
  config?: LocalFeatureGateConfig | null,
): boolean {
  // `every` is true for an empty list, so a capability defined without gates would count as
  // enabled.
  return FEATURE_CAPABILITIES[id].gates.every((gate) => isLocalFeatureGateEnabledFromConfig(gate, config));
}
