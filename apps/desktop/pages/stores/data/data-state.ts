import type { IpcError } from '@ostral/contract/envelope';
import type { ResultOf } from '@ostral/contract/operation';
import type { ThemeState } from '@ostral/contract/resources/theme';
import type { RpcMethods } from '@ostral/contract/rpc-methods';
import type { PresetThemeEntry } from '@ostral/core/themes/theme';
import { create } from 'zustand';
import {
  CACHED_RESOURCE_NAMES,
  type CachedResource,
  emptySlices,
  type ResourceSlices,
} from './cached-resources';

export interface DataState extends ResourceSlices {
  homeDir: string | null;
  presetThemes: PresetThemeEntry[];
  workspaceThemes: ThemeState['workspaceThemes'];
  toolIconMappings: ResultOf<RpcMethods['config.getToolIcons']>;
  loading: Partial<Record<CachedResource, boolean>>;
  /** No entry until a resource has been answered; then its last failure, or null. */
  errors: Partial<Record<CachedResource, IpcError | null>>;
}

/** The page's cache of main-process resources. `dataStore` fills and empties it. */
export const useDataStore = create<DataState>(() => ({
  ...emptySlices(CACHED_RESOURCE_NAMES),
  homeDir: null,
  presetThemes: [],
  workspaceThemes: {},
  toolIconMappings: [],
  loading: {},
  errors: {},
}));
