import type { StorageKey } from './storage-keys';

function itemName(key: StorageKey, scope?: string): string {
  return scope ? `${key}:${scope}` : key;
}

function kindOf(value: unknown): string {
  if (value === null) return 'null';
  return Array.isArray(value) ? 'array' : typeof value;
}

/**
 * The stored value, or `fallback` when nothing readable is stored. A value of another kind than the fallback
 * (a text where a list belongs) counts as unreadable. `scope` is usually a workspace id.
 */
export function readStoredValue<Value>(key: StorageKey, fallback: Value, scope?: string): Value {
  try {
    const text = localStorage.getItem(itemName(key, scope));
    if (text === null) return fallback;
    const value: Value = JSON.parse(text);
    return fallback == null || kindOf(value) === kindOf(fallback) ? value : fallback;
  } catch {
    return fallback;
  }
}

/** Page storage holds only visual state, so a full or blocked store is not worth an error on screen. */
export function writeStoredValue(key: StorageKey, value: unknown, scope?: string): void {
  try {
    if (value === undefined) localStorage.removeItem(itemName(key, scope));
    else localStorage.setItem(itemName(key, scope), JSON.stringify(value));
  } catch (error) {
    console.warn(`[storage] Failed to write ${key}:`, error);
  }
}

export function hasStoredValue(key: StorageKey, scope?: string): boolean {
  return readStoredValue<unknown>(key, undefined, scope) !== undefined;
}
