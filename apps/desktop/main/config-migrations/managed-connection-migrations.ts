/*
 * Defines two migrations for connections that the app manages. One moves managed connections from
 * an Opus default to the router model, and the other adds the managed MiniMax connection or renews
 * it. Both change the list of the configuration they are given in place and leave saving to the
 * runner.
 */
import { isDeepStrictEqual } from 'node:util';
import type { LlmConnection } from '@ostral/core/llm-connections/llm-connection';
import {
  createManagedMiniMaxConnection,
  MINIMAX_CONNECTION_SLUG,
} from '@ostral/core/llm-connections/provider-presets';
import { isOpusModel } from '@ostral/core/models/model-family';
import {
  getModelOptionId,
  isMorphRouterModelId,
  MORPH_ROUTER_MODEL_ID,
} from '@ostral/core/models/model-registry';
import type { ConfigMigration } from './config-migration';

/**
 * The router id is ruled out first, so a connection that already uses it is neither rewritten nor
 * counted.
 */
function isManagedOnOpus({ authType, defaultModel }: LlmConnection): boolean {
  return (
    authType === 'managed' &&
    !!defaultModel &&
    !isMorphRouterModelId(defaultModel) &&
    isOpusModel(defaultModel)
  );
}

export const managedOpusDefaultToAuto: ConfigMigration = {
  name: 'managed-opus-default-to-auto',
  run({ llmConnections }) {
    // Deferring leaves the migration unrecorded, so it still runs once connections exist.
    if (!llmConnections?.length) return { status: 'deferred' };
    const onOpus = llmConnections.filter(isManagedOnOpus);
    for (const connection of onOpus) connection.defaultModel = MORPH_ROUTER_MODEL_ID;
    return { status: 'applied', attributes: { 'migration.rewritten_count': onOpus.length } };
  },
};

/**
 * Leaves out the slug and the timestamps and reduces models to their ids, so differences there do
 * not cause a rewrite.
 */
function comparable({ name, providerType, authType, baseUrl, defaultModel, models }: LlmConnection) {
  return { name, providerType, authType, baseUrl, defaultModel, models: models?.map(getModelOptionId) };
}

export const managedMiniMaxConnection = (proxyUrl: string): ConfigMigration => ({
  name: 'managed-minimax-connection',
  run({ llmConnections }) {
    if (!llmConnections?.length) return { status: 'deferred' };
    const stored = llmConnections.find(({ slug }) => slug === MINIMAX_CONNECTION_SLUG);
    // Reusing the stored creation time keeps it through a rewrite.
    const canonical = createManagedMiniMaxConnection(proxyUrl, stored?.createdAt ?? Date.now());
    const differs = stored !== undefined && !isDeepStrictEqual(comparable(stored), comparable(canonical));

    if (!stored) llmConnections.push(canonical);
    else if (differs)
      llmConnections[llmConnections.indexOf(stored)] = { ...canonical, lastUsedAt: stored.lastUsedAt };
    return {
      status: 'applied',
      attributes: { 'migration.added_count': stored ? 0 : 1, 'migration.rewritten_count': differs ? 1 : 0 },
    };
  },
});
