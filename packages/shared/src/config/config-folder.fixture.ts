import { mkdirSync, readdirSync, readFileSync, writeFileSync } from 'node:fs';
import { basename, dirname, join } from 'node:path';
import type { LlmConnection } from '@ostral/core/llm-connections/llm-connection';
import { freshHome } from '@ostral/testkit/fresh-home';
import { beforeEach, vi } from 'vitest';
import { getConfigDir } from './config-dir';

/** Gives every test of the file a home, and so a configuration folder, of its own. */
export function useFreshConfigFolder(): void {
  beforeEach(() => {
    freshHome();
    return () => {
      vi.unstubAllEnvs();
    };
  });
}

export function inConfigDir(...segments: string[]): string {
  return join(getConfigDir(), ...segments);
}

/** Writes text as it is and anything else as JSON, below the configuration folder. */
export function put(relativePath: string, content: unknown): void {
  const path = inConfigDir(relativePath);
  mkdirSync(dirname(path), { recursive: true });
  writeFileSync(path, typeof content === 'string' ? content : JSON.stringify(content));
}

export function read(relativePath: string): string {
  return readFileSync(inConfigDir(relativePath), 'utf8');
}

export function putConfig(keys: object = {}): void {
  put('config.json', { workspaces: [], defaultWorkspaceId: null, activeSessionId: null, ...keys });
}

/** The contents of the copies that were set aside from the file. */
export function setAsideCopies(relativePath: string): string[] {
  const folder = dirname(relativePath);
  return readdirSync(inConfigDir(folder))
    .filter((name) => name.startsWith(`${basename(relativePath)}.corrupt-`))
    .map((name) => read(join(folder, name)));
}

export function workspaceEntry(id: string, rootPath = inConfigDir('workspaces', `folder-${id}`)) {
  return { id, name: `Name ${id}`, rootPath, createdAt: 1 };
}

export function connection(slug: string, members: Partial<LlmConnection> = {}): LlmConnection {
  return {
    slug,
    name: slug,
    providerType: 'anthropic_compat',
    authType: 'managed',
    createdAt: 1,
    ...members,
  };
}
