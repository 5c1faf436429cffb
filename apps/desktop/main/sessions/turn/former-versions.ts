import { constants, existsSync, rmdirSync, rmSync } from 'node:fs';
import { copyFile, mkdir, readdir, readFile, rm, stat } from 'node:fs/promises';
import { basename, dirname, join } from 'node:path';
import { truncateContextContent } from '@ostral/core/agent/context-block';
import { createLimit } from '@ostral/core/async/limit';
import { getErrorCode } from '@ostral/core/errors/error-code';
import { quoteName } from '@ostral/core/text/quoted-text';
import type { FileGuard, ToolCall } from '@ostral/shared/agent/hooks/file-guard';
import { renameFile } from '@ostral/shared/files/rename-file';
import { sessionLog } from '@ostral/shared/logging/logger';
import type { SessionInstance } from '../session-instance';
import { askDisk, type ChangedFile, findChangedFiles, formerVersionsFolder } from './changed-files';

/** Of all copies of one file. One that another program writes into all the time must not fill the disk. */
const MAX_BYTES = 100 * 1024 * 1024;
const MAX_VERSIONS = 10;
/** How long a call waits for large files, or for a share that no longer answers. The engine refuses one that waits a minute. */
const PATIENCE_MS = 10_000;
/** A command such as "git checkout" can change hundreds. */
const MAX_NOTE_CHARS = 4000;

/** Keeps the latest versions. One that was just put back in its place can be the oldest, and is still wanted. */
async function dropOldest(versions: string, name: string, current: string): Promise<void> {
  const others = (await readdir(versions)).filter((version) => version !== current).sort();
  let bytes = 0;
  for (const [index, version] of [current, ...others.reverse()].entries()) {
    bytes += (await stat(join(versions, version, name)).catch(() => undefined))?.size ?? 0;
    if (index >= MAX_VERSIONS || bytes > MAX_BYTES)
      await rm(join(versions, version), { recursive: true, force: true });
  }
}

/** Answers where the copy is. Each version is kept once, under the time at which it was saved. */
async function keepVersion(session: SessionInstance, path: string): Promise<string | undefined> {
  const versions = formerVersionsFolder(session, path);
  const unfinished = `${versions}.part`;
  try {
    const before = await stat(path);
    if (!before.isFile() || before.size > MAX_BYTES) return undefined;
    const version = before.mtime.toISOString().replaceAll(':', '.');
    const copy = join(versions, version, basename(path));
    if (existsSync(copy)) return copy;
    await mkdir(dirname(versions), { recursive: true });
    await copyFile(path, unfinished, constants.COPYFILE_FICLONE);
    if ((await stat(path)).mtimeMs !== before.mtimeMs) throw new Error('It changed while it was copied');
    await mkdir(dirname(copy), { recursive: true });
    await renameFile(unfinished, copy);
    await dropOldest(versions, basename(path), version);
    return copy;
  } catch (error) {
    sessionLog.warn(`Could not keep ${path} as it is before the agent goes on:`, error);
    await rm(unfinished, { force: true }).catch(() => {});
    return undefined;
  }
}

/** Nothing is lost of a text to which something was added, such as the log of a server that the agent has started. */
async function isWrittenOver(path: string, copy: string): Promise<boolean> {
  const [now, before] = await Promise.all([readFile(path), readFile(copy)]);
  return !now.subarray(0, before.length).equals(before);
}

/** Outside servers write files, too. */
const WRITING_TOOL = /^(?:Write|Edit|NotebookEdit|mcp__(?!session__).+)$/;

/**
 * A shell command can write anywhere, another tool only where its call says. During any other call, such as a question to
 * the user or a look at a website, a change may well be theirs.
 */
function canWrite({ tool_name, tool_input }: ToolCall, path: string): boolean {
  const name = JSON.stringify(basename(path)).slice(1, -1);
  return tool_name === 'Bash' || (WRITING_TOOL.test(tool_name) && JSON.stringify(tool_input).includes(name));
}

/** What somebody else had written into a file before a call. */
interface FormerVersion {
  path: string;
  changedAt: number;
  copy: string;
  /** The call that names a document which is new to the chat. It moves or deletes one only on purpose. */
  namedBy?: string;
}

async function isLost({ path, changedAt, copy, namedBy }: FormerVersion): Promise<boolean> {
  // A file that was moved here can be older than what was in its place.
  const now = await stat(path).catch(getErrorCode);
  return typeof now === 'object'
    ? now.mtimeMs !== changedAt && (await isWrittenOver(path, copy).catch(() => true))
    : now === 'ENOENT' && !namedBy;
}

/** At once, since the next call may be about to keep the same version. */
function dropVersion(copy: string): void {
  const version = dirname(copy);
  try {
    rmSync(version, { recursive: true, force: true });
    rmdirSync(dirname(version));
  } catch {
    // It holds other versions, or a virus scanner reads this one.
  }
}

/**
 * What the agent's own calls have not written into a file, and it has not read since, somebody else has. It is kept before
 * each call, and the call that then changes or removes the file tells the agent where.
 */
export function guardFiles(session: SessionInstance): FileGuard {
  let kept: FormerVersion[] = [];
  /** By path, the time of the file as a call left it. */
  const own = new Map<string, number>();
  const oneByOne = createLimit(1);

  const findOthersChanges = async (call: ToolCall) =>
    (await findChangedFiles(session, call)).filter(({ path, changedAt }) => changedAt !== own.get(path));

  async function keepAll(call: ToolCall): Promise<void> {
    const changed = await findOthersChanges(call);
    kept = kept.filter(({ namedBy }) => namedBy);
    const keep = async () => {
      for (const { path, changedAt, isNew } of changed) {
        const copy = await keepVersion(session, path);
        if (copy) kept.push({ path, changedAt, copy, ...(isNew && { namedBy: call.tool_use_id }) });
      }
    };
    await askDisk(session, keep, PATIENCE_MS);
  }

  /** Answers what the call has taken away. */
  async function findLosses(call: ToolCall, changed: readonly ChangedFile[]): Promise<FormerVersion[]> {
    const losses: FormerVersion[] = [];
    const intact: FormerVersion[] = [];
    for (const version of kept)
      if (!version.namedBy || version.namedBy === call.tool_use_id)
        ((await isLost(version)) ? losses : intact).push(version);
    kept = kept.filter((version) => !losses.includes(version) && version.namedBy !== call.tool_use_id);
    for (const { copy, namedBy } of intact)
      if (namedBy && !kept.some((other) => other.copy === copy)) dropVersion(copy);
    for (const { path, changedAt } of changed)
      if (!intact.some((version) => version.path === path) && canWrite(call, path)) own.set(path, changedAt);
    return losses;
  }

  return {
    beforeCall: (call) => oneByOne(() => keepAll(call)),
    async afterCall(call) {
      const changed = await findOthersChanges(call);
      const losses = await askDisk(session, () => findLosses(call, changed), PATIENCE_MS);
      if (!losses?.length) return undefined;
      const notes = losses.map(({ path, copy }) => `${quoteName(path)} was kept as ${quoteName(copy)}`);
      const text = `During this call files changed, or went, that may hold work of the user's which you have not seen. Compare each with what it was before, and bring back at once what the call has undone of the user's; if yours is another document, give it another name. Tell them if you cannot. ${notes.join('; ')}.`;
      return truncateContextContent(text, MAX_NOTE_CHARS);
    },
  };
}
