/**
 * Keeps one table of gates with their configuration keys, environment variable names and the
 * resources, routes and MCP servers that belong to them. Lookups run both ways: from a gate's id
 * to its definition, and from a surface's name back to the gate that lists it, with null when no
 * gate does. Whether a gate is on is read from a configuration record through the key in the
 * table.
 */
export const LOCAL_FEATURE_GATE_IDS = ['tasksAlpha', 'codeMode', 'thinCloud'] as const;
export type LocalFeatureGateId = (typeof LOCAL_FEATURE_GATE_IDS)[number];

/**
 * Derived from the ids, so "codeMode" gives "codeModeEnabled", and a misspelt key in the table
 * does not compile.
 */
type GateConfigKey = `${LocalFeatureGateId}Enabled`;

/** Any record that carries the gates' keys: the stored configuration, or the pages' view of it. */
export type LocalFeatureGateConfig = Partial<Record<GateConfigKey, unknown>>;

export interface LocalFeatureGateDefinition {
  configKey: GateConfigKey;
  /** Set to "1", it forces the gate on for one run. */
  envKey: string;
  gatedResources: readonly string[];
  gatedRoutes: readonly string[];
  gatedMcpServers: readonly string[];
}

/**
 * Gates that spread this share the same three arrays. Its keys are also the surfaces that
 * `findOwner` accepts.
 */
const NO_SURFACES = { gatedResources: [], gatedRoutes: [], gatedMcpServers: [] };

/** Every gate is off by default. */
export const LOCAL_FEATURE_GATES: Record<LocalFeatureGateId, LocalFeatureGateDefinition> = {
  tasksAlpha: {
    configKey: 'tasksAlphaEnabled',
    envKey: 'OSTRAL_TASKS_ALPHA',
    gatedResources: [
      'tasks',
      'taskListItems',
      'projects',
      'taskLabels',
      'reviewItems',
      'scheduledDispatches',
      'taskSweepSummary',
    ],
    gatedRoutes: ['/home', '/projects', '/today', '/apps', '/labels'],
    gatedMcpServers: ['tasks'],
  },
  codeMode: { configKey: 'codeModeEnabled', envKey: 'OSTRAL_CODE_MODE_ENABLED', ...NO_SURFACES },
  thinCloud: { configKey: 'thinCloudEnabled', envKey: 'OSTRAL_THIN_CLOUD', ...NO_SURFACES },
};

function findOwner(surface: keyof typeof NO_SURFACES, name: string): LocalFeatureGateId | null {
  // Names must match exactly: "/projects" has an owner, "/projects/1" has none. Were a name listed
  // under two gates, the earlier id would win.
  return LOCAL_FEATURE_GATE_IDS.find((id) => LOCAL_FEATURE_GATES[id][surface].includes(name)) ?? null;
}

export function getLocalFeatureGateDefinition(id: LocalFeatureGateId): LocalFeatureGateDefinition {
  return LOCAL_FEATURE_GATES[id];
}

export function getLocalFeatureGateForResource(resource: string): LocalFeatureGateId | null {
  return findOwner('gatedResources', resource);
}

export function getLocalFeatureGateForRoute(route: string): LocalFeatureGateId | null {
  return findOwner('gatedRoutes', route);
}

export function getLocalFeatureGateForMcpServer(serverName: string): LocalFeatureGateId | null {
  return findOwner('gatedMcpServers', serverName);
}

/** Does not consult the environment. */
export function isLocalFeatureGateEnabledFromConfig(
  id: LocalFeatureGateId,
  config?: LocalFeatureGateConfig | null,
): boolean {
  // The values are of unknown type, and nothing but the boolean true counts: "true", 1, a missing
  // key and a null record all read as off.
  return config?.[LOCAL_FEATURE_GATES[id].configKey] === true;
}
