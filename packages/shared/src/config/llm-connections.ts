/*
 * Keeps the list of model connections in the stored configuration, along with the slug of the
 * default one. Each change goes through changeConnections, which loads the configuration, lets a
 * callback alter it in place and saves it when the callback returns true. The slug is the key:
 * adding refuses one that is taken, and the other changes do nothing for one that is unknown.
 * Adding and deleting also see to the default, so that it does not go on naming a connection that
 * was removed.
 */
import type { StoredConfig } from '@ostral/core/config/stored-config';
import { reconcileLlmConnection } from '@ostral/core/llm-connections/connection-models';
import type { LlmConnection } from '@ostral/core/llm-connections/llm-connection';
import { getCredentialManager } from '../credentials/manager';
import { reportError } from '../logging/error-reporter';
import { loadStoredConfig, saveConfig } from './config-file';

/** An optional member is cleared by null; a required one is never cleared. */
export type LlmConnectionUpdates = { [Key in keyof LlmConnection]?: LlmConnection[Key] | null };

/**
 * Deletion tries both kinds, whichever the connection used. Each has its own error type, so that a
 * report shows which one failed.
 */
const CONNECTION_CREDENTIALS = [
  { type: 'llm_api_key', errorType: 'llm_credential_delete_failed' },
  { type: 'llm_oauth', errorType: 'llm_oauth_credential_delete_failed' },
] as const;

/** Runs a change that says whether it did anything, and saves only then. */
function changeConnections(change: (connections: LlmConnection[], config: StoredConfig) => boolean): boolean {
  const config = loadStoredConfig();
  if (!config) return false;
  // The callback gets the very array that hangs on the configuration, so its pushes and splices
  // are saved with it.
  config.llmConnections ??= [];
  // A callback must settle whether it will act before it alters anything. If it returned false
  // after a change, the loaded object would differ from the file.
  if (!change(config.llmConnections, config)) return false;
  saveConfig(config);
  return true;
}

/**
 * Returns true only when it changed something. With connections a and b, a default of "x" becomes
 * "a", while a default of "b" stays. An empty list is left alone.
 */
function ensureDefaultConnection(connections: LlmConnection[], config: StoredConfig): boolean {
  const [first] = connections;
  if (!first || connections.some(({ slug }) => slug === config.defaultLlmConnection)) return false;
  config.defaultLlmConnection = first.slug;
  return true;
}

function applyUpdates(stored: LlmConnection, updates: LlmConnectionUpdates): LlmConnection {
  // A cleared member is left out rather than stored as null, which the file's validation would reject.
  const optional = <T>(update: T | null | undefined, current: T | undefined) =>
    update === undefined ? current : (update ?? undefined);
  // Members not named here, such as the slug and limitReachedUntil, keep their stored value even
  // if the updates hold them. For the four required ones, null has the same effect as leaving them
  // out.
  return {
    ...stored,
    name: updates.name ?? stored.name,
    providerType: updates.providerType ?? stored.providerType,
    authType: updates.authType ?? stored.authType,
    createdAt: updates.createdAt ?? stored.createdAt,
    baseUrl: optional(updates.baseUrl, stored.baseUrl),
    models: optional(updates.models, stored.models),
    defaultModel: optional(updates.defaultModel, stored.defaultModel),
    lastUsedAt: optional(updates.lastUsedAt, stored.lastUsedAt),
  };
}

/** The stored connections as reconciled with the model registry; the reconciled copies are not saved. */
export function getLlmConnections(): LlmConnection[] {
  // Without a configuration or a list the result is empty. Changes made to these connections do
  // not count as stored; use the update functions for that.
  return loadStoredConfig()?.llmConnections?.map(reconcileLlmConnection) ?? [];
}

export function getLlmConnection(slug: string): LlmConnection | null {
  return getLlmConnections().find((connection) => connection.slug === slug) ?? null;
}

/** The slug of the default connection. */
export function getDefaultLlmConnection(): string | null {
  const config = loadStoredConfig();
  const first = config?.llmConnections?.[0];
  // Without connections the answer is null, even if a default slug is still stored. An empty
  // default falls back to the first connection. The stored slug is not looked up in the list;
  // migrateOrphanedDefaultConnections does that.
  return first ? config.defaultLlmConnection || first.slug : null;
}

export function setDefaultLlmConnection(slug: string): boolean {
  return changeConnections((connections, config) => {
    if (!connections.some((connection) => connection.slug === slug)) return false;
    config.defaultLlmConnection = slug;
    return true;
  });
}

/** False when the slug is taken. */
export function addLlmConnection(
  connection: Omit<LlmConnection, 'createdAt'> & { createdAt?: number },
): boolean {
  return changeConnections((connections, config) => {
    if (connections.some(({ slug }) => slug === connection.slug)) return false;
    // A time of 0 counts as missing and is replaced by the present time.
    connections.push({ ...connection, createdAt: connection.createdAt || Date.now() });
    // Makes the very first connection the default. The result can be ignored, because the new
    // connection has to be saved in any case.
    ensureDefaultConnection(connections, config);
    return true;
  });
}

/**
 * False means that there is no configuration or no connection with this slug. An update that
 * changes nothing still saves and gives true.
 */
export function updateLlmConnection(slug: string, updates: LlmConnectionUpdates): boolean {
  return changeConnections((connections) => {
    const stored = connections.find((connection) => connection.slug === slug);
    if (!stored) return false;
    // The new object takes the same place in the list. The order matters, since the first
    // connection is the fallback default.
    connections[connections.indexOf(stored)] = applyUpdates(stored, updates);
    return true;
  });
}

/** The connection's credentials are deleted in the background. */
export function deleteLlmConnection(slug: string): boolean {
  const deleted = changeConnections((connections, config) => {
    const index = connections.findIndex((connection) => connection.slug === slug);
    if (index === -1) return false;
    connections.splice(index, 1);
    // The connection is already out of the list, so index 0 is the next candidate: deleting the
    // default a from a, b makes b the default. Deleting the last one leaves no default.
    if (config.defaultLlmConnection === slug) config.defaultLlmConnection = connections[0]?.slug;
    return true;
  });
  if (!deleted) return false;

  // Reached only once the shortened list is saved. The deletions are not awaited, so true says
  // that the connection is gone, not its credentials; a rejected deletion is only reported.
  for (const { type, errorType } of CONNECTION_CREDENTIALS) {
    getCredentialManager()
      .delete({ type, connectionSlug: slug })
      .catch((error: unknown) => reportError(error, { 'error.type': errorType, 'connection.slug': slug }));
  }
  return true;
}

/**
 * Each call for a known slug writes the configuration, as the time is new. An unknown slug is
 * passed over silently.
 */
export function touchLlmConnection(slug: string): void {
  changeConnections((connections) => {
    const stored = connections.find((connection) => connection.slug === slug);
    if (stored) stored.lastUsedAt = Date.now();
    return stored !== undefined;
  });
}

/** Without a time, the limit is over, or was that of another account. */
export function setLimitReached(slug: string, until?: number): void {
  changeConnections((connections) => {
    const stored = connections.find((connection) => connection.slug === slug);
    // The same time reported again, or clearing a limit that is not set, causes no write.
    if (!stored || stored.limitReachedUntil === until) return false;
    stored.limitReachedUntil = until;
    return true;
  });
}

/** Repairs a default that names no connection. */
export function migrateOrphanedDefaultConnections(): void {
  // The function has the shape of a callback and returns false when the default is fine, so
  // running this repeatedly does not write again.
  changeConnections(ensureDefaultConnection);
}
