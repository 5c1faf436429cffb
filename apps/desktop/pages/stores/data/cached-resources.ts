import type { ResultOf } from '@ostral/contract/operation';
import type { ResourceOperations } from '@ostral/contract/resource-operations';

export type ResourceName = keyof ResourceOperations;

/** How long a slice holds: for the life of the page, until sign-out, or until the window changes workspace. */
export type CacheScope = 'app' | 'account' | 'workspace';

export interface CachedResourceDefinition<Op = string> {
  /** The operation whose reply fills the slice. A workspace-scoped one is sent the workspace's id. */
  op: Op;
  scope: CacheScope;
  /** The slice before the first reply. */
  empty: null | readonly never[];
  /** An account's resource that is not fetched at sign-in, but by the first screen that shows it. */
  onDemand?: boolean;
  /** Resources whose invalidation refetches this one too. */
  follows?: readonly ResourceName[];
}

/** Shared and never changed, so that a selector can compare by identity. */
export const EMPTY_LIST: readonly never[] = Object.freeze([]);

const list = { op: 'list', empty: EMPTY_LIST } as const;
const record = { op: 'get', empty: null } as const;

/** The resources that the page caches. A row here gives a resource its slice, its hook and its refetches. */
export const CACHED_RESOURCES = {
  config: { ...record, scope: 'app' },
  changelog: { ...list, scope: 'app' },
  workspaces: { ...list, scope: 'account' },
  workspaceNews: { ...list, scope: 'account', follows: ['workspaces'] },
  llmConnections: { ...list, scope: 'account' },
  heartbeatSettings: { ...record, scope: 'account' },
  profile: { ...record, scope: 'account' },
  mobileCompanion: { ...record, scope: 'account', onDemand: true },
  skills: { ...list, scope: 'workspace' },
  integrations: { ...list, scope: 'workspace' },
  actionCards: { ...list, scope: 'workspace' },
  awaitedReplies: { ...list, scope: 'workspace', follows: ['actionCards', 'integrations'] },
  labels: { ...list, scope: 'workspace' },
  automations: { ...list, scope: 'workspace' },
  views: { ...list, scope: 'workspace' },
  projects: { ...list, scope: 'workspace' },
  tasks: { ...list, scope: 'workspace' },
  taskLabels: { ...list, scope: 'workspace' },
  reviewItems: { ...list, scope: 'workspace' },
  scheduledDispatches: { ...list, scope: 'workspace' },
  taskSweepSummary: { op: 'list', empty: null, scope: 'workspace' },
} as const satisfies { [Name in ResourceName]?: CachedResourceDefinition<keyof ResourceOperations[Name]> };

type Table = typeof CACHED_RESOURCES;

export type CachedResource = keyof Table;

export type ResourceSlices = {
  [Name in CachedResource]:
    | ResultOf<ResourceOperations[Name][Table[Name]['op'] & keyof ResourceOperations[Name]]>
    | Extract<Table[Name]['empty'], null>;
};

function isCachedResource(name: string): name is CachedResource {
  return Object.hasOwn(CACHED_RESOURCES, name);
}

export function definitionOf(name: CachedResource): CachedResourceDefinition {
  return CACHED_RESOURCES[name];
}

export const CACHED_RESOURCE_NAMES = Object.keys(CACHED_RESOURCES).filter(isCachedResource);

export function resourcesIn(...scopes: CacheScope[]): CachedResource[] {
  return CACHED_RESOURCE_NAMES.filter((name) => scopes.includes(definitionOf(name).scope));
}

export function emptySlices<Name extends CachedResource>(names: readonly Name[]): Pick<ResourceSlices, Name> {
  // Each row's `empty` is of its slice's type by construction, which a list of entries cannot express.
  return Object.fromEntries(names.map((name) => [name, definitionOf(name).empty])) as Pick<
    ResourceSlices,
    Name
  >;
}
