/*
 * Answers whether a local feature is on, from the environment and the stored configuration. The
 * checks for capabilities, servers and single features all end in getLocalFeatureGateEnabled, so a
 * gate forced on by the environment is on for each of them. Nothing is kept here between calls.
 */
import {
  type FeatureCapabilityId,
  getFeatureCapabilityDefinition,
} from '@ostral/core/gates/feature-capabilities';
import {
  getLocalFeatureGateDefinition,
  getLocalFeatureGateForMcpServer,
  isLocalFeatureGateEnabledFromConfig,
  LOCAL_FEATURE_GATE_IDS,
  type LocalFeatureGateId,
} from '@ostral/core/gates/local-feature-gates';
import { loadStoredConfig } from './config-file';

/** The environment can force a gate on, never off. */
export function getLocalFeatureGateEnabled(id: LocalFeatureGateId): boolean {
  // Only the exact text "1" forces a gate on. With "true", "0" or no variable at all, the
  // configuration decides.
  return (
    process.env[getLocalFeatureGateDefinition(id).envKey] === '1' ||
    isLocalFeatureGateEnabledFromConfig(id, loadStoredConfig())
  );
}

/** The state of every gate, under its key in "config.json". */
export function readLocalFeatureGates(): Record<string, boolean> {
  return Object.fromEntries(
    LOCAL_FEATURE_GATE_IDS.map((id) => [
      getLocalFeatureGateDefinition(id).configKey,
      getLocalFeatureGateEnabled(id),
    ]),
  );
}

export function getFeatureCapabilityEnabled(id: FeatureCapabilityId): boolean {
  // One closed gate is enough to switch the capability off. A capability with an empty list of
  // gates is on, because every() is true for an empty array.
  return getFeatureCapabilityDefinition(id).gates.every(getLocalFeatureGateEnabled);
}

/** True for a server that no gate owns. */
export function getLocalMcpServerFeatureGateEnabled(serverName: string): boolean {
  const gate = getLocalFeatureGateForMcpServer(serverName);
  return gate === null || getLocalFeatureGateEnabled(gate);
}

export const getTasksAlphaEnabled = () => getLocalFeatureGateEnabled('tasksAlpha');
export const getCodeModeEnabled = () => getLocalFeatureGateEnabled('codeMode');
export const getThinCloudEnabled = () => getLocalFeatureGateEnabled('thinCloud');
