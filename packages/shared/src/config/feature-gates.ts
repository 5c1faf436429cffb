import {
  type FeatureCapabilityId,
  getFeatureCapabilityDefinition,
} from '@ostral/core/gates/feature-capabilities';
import {
  getLocalFeatureGateDefinition,
  getLocalFeatureGateForMcpServer,
  isLocalFeatureGateEnabledFromConfig,
  type LocalFeatureGateId,
} from '@ostral/core/gates/local-feature-gates';
import { loadStoredConfig, setConfigValue } from './config-file';

/** The environment can force a gate on, never off. */
export function getLocalFeatureGateEnabled(id: LocalFeatureGateId): boolean {
  return (
    process.env[getLocalFeatureGateDefinition(id).envKey] === '1' ||
    isLocalFeatureGateEnabledFromConfig(id, loadStoredConfig())
  );
}

export function setLocalFeatureGateEnabled(id: LocalFeatureGateId, enabled: boolean): void {
  setConfigValue(getLocalFeatureGateDefinition(id).configKey, enabled);
}

export function getFeatureCapabilityEnabled(id: FeatureCapabilityId): boolean {
  return getFeatureCapabilityDefinition(id).gates.every(getLocalFeatureGateEnabled);
}

/** True for a server that no gate owns. */
export function getLocalMcpServerFeatureGateEnabled(serverName: string): boolean {
  const gate = getLocalFeatureGateForMcpServer(serverName);
  return gate === null || getLocalFeatureGateEnabled(gate);
}

export const getTasksAlphaEnabled = () => getLocalFeatureGateEnabled('tasksAlpha');
export const setTasksAlphaEnabled = (enabled: boolean) => setLocalFeatureGateEnabled('tasksAlpha', enabled);

export const getCodeModeEnabled = () => getLocalFeatureGateEnabled('codeMode');
export const setCodeModeEnabled = (enabled: boolean) => setLocalFeatureGateEnabled('codeMode', enabled);

export const getThinCloudEnabled = () => getLocalFeatureGateEnabled('thinCloud');
export const setThinCloudEnabled = (enabled: boolean) => setLocalFeatureGateEnabled('thinCloud', enabled);
