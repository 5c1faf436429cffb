import { join } from 'node:path';
import { z } from 'zod';
import { atomicWriteJsonSync } from '../files/atomic-write';
import { readJsonFileSync } from '../files/read-json';
import { recordError } from '../telemetry/record-error';

const entrySchema = z.looseObject({ connectedAt: z.number().optional(), lastUsedAt: z.number().optional() });
const fileSchema = z.record(z.string(), entrySchema.catch({}));

type IntegrationMeta = z.output<typeof entrySchema>;

const pathOf = (workspaceRoot: string) => join(workspaceRoot, 'integration-meta.json');

/** The file holds nothing but times, so one that cannot be read starts afresh. */
function read(workspaceRoot: string): Map<string, IntegrationMeta> {
  try {
    return new Map(Object.entries(fileSchema.parse(readJsonFileSync(pathOf(workspaceRoot)))));
  } catch {
    return new Map();
  }
}

function write(workspaceRoot: string, entries: Map<string, IntegrationMeta>): void {
  atomicWriteJsonSync(pathOf(workspaceRoot), Object.fromEntries(entries), {
    trailingNewline: false,
    mode: 0o600,
  });
}

function stamp(workspaceRoot: string, slug: string, field: 'connectedAt' | 'lastUsedAt'): void {
  const entries = read(workspaceRoot);
  write(workspaceRoot, entries.set(slug, { ...entries.get(slug), [field]: Date.now() }));
}

export function getIntegrationMeta(workspaceRoot: string, slug: string): IntegrationMeta {
  return read(workspaceRoot).get(slug) ?? {};
}

export function markIntegrationConnected(workspaceRoot: string, slug: string): void {
  stamp(workspaceRoot, slug, 'connectedAt');
}

/** Never throws: what used the app has succeeded. */
export function markIntegrationUsed(workspaceRoot: string, slug: string): void {
  try {
    stamp(workspaceRoot, slug, 'lastUsedAt');
  } catch (error) {
    recordError(error, { 'error.type': 'mark_integration_used' });
  }
}

export function removeIntegrationMeta(workspaceRoot: string, slug: string): void {
  const entries = read(workspaceRoot);
  if (entries.delete(slug)) write(workspaceRoot, entries);
}
