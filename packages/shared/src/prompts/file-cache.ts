import { readFileSync, statSync } from 'node:fs';

const cache = new Map<string, { mtimeMs: number; text: string }>();

/** Reads the file again only when its modification time has changed. */
export function readFileCached(path: string): string {
  const { mtimeMs } = statSync(path);
  const cached = cache.get(path);
  if (cached?.mtimeMs === mtimeMs) return cached.text;
  const text = readFileSync(path, 'utf8');
  cache.set(path, { mtimeMs, text });
  return text;
}

/** Call after a write: one within the same clock tick would otherwise stay hidden. */
export function forgetCachedFile(path: string): void {
  cache.delete(path);
}
