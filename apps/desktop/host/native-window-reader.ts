import { execFile } from 'node:child_process';
import { existsSync } from 'node:fs';
import { join } from 'node:path';
import { promisify } from 'node:util';
import { z } from 'zod';
import type { WindowReaderFacet } from './facets/window-reader';

/** An application that hangs would otherwise leave one waiting reader behind for every poll. */
const READER_TIMEOUT_MS = 1500;

const activeWindowSchema = z.object({
  id: z.int(),
  title: z.string().optional(),
  url: z.string().optional(),
  bounds: z.object({ x: z.number(), y: z.number(), width: z.number(), height: z.number() }),
  owner: z.object({ bundleId: z.string(), name: z.string(), processId: z.int(), path: z.string() }),
});

const windowTextSchema = z.object({
  text: z.string(),
  truncated: z.boolean(),
  nodesVisited: z.int(),
  elapsedMs: z.int(),
});

/** Speaks to the executable that is built from `native/window-reader.swift`. A build may come without it. */
export function findNativeWindowReader(resourcesDir: string): WindowReaderFacet | undefined {
  const executable = join(resourcesDir, 'native', 'window-reader');
  if (!existsSync(executable)) return undefined;

  async function ask(...args: (string | number)[]): Promise<unknown> {
    const { stdout } = await promisify(execFile)(executable, args.map(String), {
      timeout: READER_TIMEOUT_MS,
    });
    return JSON.parse(stdout);
  }

  return {
    readActiveWindow: async () => activeWindowSchema.nullable().parse(await ask('active-window')),
    readWindowText: async (processId, { maxChars, maxNodes, maxDepth, timeoutMs }) =>
      windowTextSchema
        .nullable()
        .parse(await ask('window-text', processId, maxChars, maxNodes, maxDepth, timeoutMs)),
  };
}
