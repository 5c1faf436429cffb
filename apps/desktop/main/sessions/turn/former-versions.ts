import { createHash } from 'node:crypto';
import { existsSync } from 'node:fs';
import { mkdir, readdir, rm, stat } from 'node:fs/promises';
import { basename, dirname, join } from 'node:path';
import { toStorableFileName } from '@ostral/core/files/storable-file-name';
import { fieldsOf } from '@ostral/core/json/loose-values';
import { quoteName } from '@ostral/core/text/quoted-text';
import { saveCopy } from '@ostral/host/save-copy';
import type { FileGuard } from '@ostral/shared/agent/hooks/file-guard';
import { sessionLog } from '@ostral/shared/logging/logger';
import { getAllFormerVersionsPath, getFormerVersionsPath } from '@ostral/shared/sessions/session-paths';
import type { SessionInstance } from '../session-instance';
import { fileOfCall, type KnownFile, lookAtKnownFiles, noteFiles } from './known-files';

// What somebody else has changed in a file that the chat knows is copied once before the agent goes on, and the agent hears where
// the copy is if a command then replaces the file.

/** Of one file. */
const MAX_BYTES = 100 * 1024 * 1024;
/** Of all chats in the workspace. */
const MAX_TOTAL_BYTES = 5 * MAX_BYTES;
/** A script can change hundreds. */
const MAX_NAMED = 10;

/** Where the chat keeps a version of a file. What a command does to each "*.docx" in the home folder must not reach it there. */
export function copyOf({ workspace, id }: SessionInstance, path: string, version = ''): string {
  const place = createHash('sha256').update(dirname(path)).digest('hex').slice(0, 8);
  const name = `${version} ${toStorableFileName(basename(path))}.kept`;
  return join(getFormerVersionsPath(workspace.rootPath, id), place, name);
}

/** Of all chats together: each run of an automation leaves some, which outlast it. */
async function dropOldest(folder: string): Promise<void> {
  const entries = await readdir(folder, { recursive: true, withFileTypes: true });
  const paths = entries
    .filter((entry) => entry.isFile())
    .map(({ parentPath, name }) => join(parentPath, name));
  const copies = await Promise.all(paths.map(async (path) => ({ path, ...(await stat(path)) })));
  let bytes = 0;
  for (const { path, size } of copies.sort((one, other) => other.ctimeMs - one.ctimeMs)) {
    bytes += size;
    if (bytes > MAX_TOTAL_BYTES) await rm(path, { force: true });
  }
}

async function keep({ path, copy }: { path: string; copy: string }): Promise<void> {
  await mkdir(dirname(copy), { recursive: true });
  await saveCopy(path, copy);
}

export async function keepVersions(session: SessionInstance, files: readonly KnownFile[]): Promise<void> {
  const copies = files
    .filter(({ version, bytes }) => version && bytes <= MAX_BYTES)
    .map(({ path, version }) => ({ path, copy: copyOf(session, path, version) }))
    .filter(({ copy }) => !existsSync(copy));
  if (copies.length === 0) return;
  // On Windows, a program can have one of them to itself.
  const warn = (error: unknown) => sessionLog.warn('Could not keep what the user has changed:', error);
  for (const each of copies) await keep(each).catch(warn);
  await dropOldest(getAllFormerVersionsPath(session.workspace.rootPath)).catch(warn);
}

/** Nobody can tell what a command will write. So the known files are looked at before and after each. */
export function guardFiles(session: SessionInstance): FileGuard {
  /** By call, the version of each file that it has found. */
  const found = new Map<string, Map<string, string>>();
  return {
    async beforeCall({ tool_use_id: id }) {
      const files = await lookAtKnownFiles(session);
      found.set(id, new Map(files.map(({ path, version }) => [path, version])));
      await keepVersions(
        session,
        files.filter(({ isNews }) => isNews),
      );
    },
    async afterCall({ tool_use_id: id, tool_name: name, tool_input: input, agent_id: subAgent }) {
      const before = found.get(id);
      found.delete(id);
      if (!before) return undefined;
      const files = await lookAtKnownFiles(session);
      const changed = files.filter(({ path, version }) => version !== (before.get(path) ?? ''));
      const named = fileOfCall(session, name, fieldsOf(input));
      // What a sub-agent reads, the chat's own agent does not see.
      const read = files.filter(({ path }) => path === named && !subAgent);
      noteFiles(session, [...changed, ...read]);
      const lost = changed
        // What the agent replaces by its name, it has read.
        .filter(({ path }) => path !== named)
        .map(({ path }) => ({ path, copy: copyOf(session, path, before.get(path)) }))
        .filter(({ copy }) => existsSync(copy));
      if (lost.length === 0) return undefined;
      const notes = lost
        .slice(0, MAX_NAMED)
        .map(({ path, copy }) => `${quoteName(path)} was kept as ${quoteName(copy)}`);
      if (lost.length > MAX_NAMED) notes.push(`${lost.length - MAX_NAMED} more beside those copies`);
      return `What somebody else had written into these files has changed, or is gone: ${notes.join('; ')}. If a command of yours did that, compare each with its copy (copy that to a name without ".kept" first), and bring back at once what the user did not want gone.`;
    },
  };
}
