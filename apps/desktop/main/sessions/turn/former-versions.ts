import { constants } from 'node:fs';
import { copyFile, mkdir, readdir, readFile, rm, stat } from 'node:fs/promises';
import { basename, join } from 'node:path';
import { truncateContextContent } from '@ostral/core/agent/context-block';
import { quoteName } from '@ostral/core/text/quoted-text';
import type { FileGuard } from '@ostral/shared/agent/hooks/file-guard';
import { sessionLog } from '@ostral/shared/logging/logger';
import type { SessionInstance } from '../session-instance';
import { findChangedFiles, formerVersionsFolder } from './changed-files';

/** A file that another program writes into all the time must not fill the disk. */
const MAX_BYTES = 100 * 1024 * 1024;
const MAX_VERSIONS = 10;
/** A command such as "git checkout" can change hundreds. */
const MAX_NOTE_CHARS = 4000;

/** Answers where the copy is. */
async function keepVersion(session: SessionInstance, path: string): Promise<string | undefined> {
  try {
    const stats = await stat(path);
    if (!stats.isFile() || stats.size > MAX_BYTES) return undefined;
    const versions = formerVersionsFolder(session, path);
    const folder = join(versions, new Date().toISOString().replaceAll(':', '.'));
    await mkdir(folder, { recursive: true });
    const copy = join(folder, basename(path));
    await copyFile(path, copy, constants.COPYFILE_FICLONE);
    for (const oldest of (await readdir(versions)).sort().slice(0, -MAX_VERSIONS))
      await rm(join(versions, oldest), { recursive: true, force: true });
    return copy;
  } catch (error) {
    sessionLog.warn(`Could not keep ${path} as it is before the agent goes on:`, error);
    return undefined;
  }
}

/** Nothing is lost of a text to which something was added, such as the log of a server that the agent has started. */
async function isWrittenOver(path: string, copy: string): Promise<boolean> {
  const [now, before] = await Promise.all([readFile(path), readFile(copy)]);
  return !now.subarray(0, before.length).equals(before);
}

/** During any other, such as a question to the user, a change may well be theirs. */
const WRITING_TOOLS = new Set(['Bash', 'Write', 'Edit', 'NotebookEdit']);

/**
 * What the agent's own calls have not written into a file, somebody else has. It is kept before the next call, and the call
 * that then changes the file tells the agent where.
 */
export function guardFiles(session: SessionInstance): FileGuard {
  /** By path, what somebody else has written. */
  const kept = new Map<string, { changedAt: number; copy: string }>();
  /** By path, the time of the file as a call left it. */
  const own = new Map<string, number>();

  const findUnkept = async () =>
    (await findChangedFiles(session)).filter(
      ({ path, changedAt }) => changedAt !== own.get(path) && changedAt !== kept.get(path)?.changedAt,
    );

  return {
    async beforeCall() {
      for (const { path, changedAt } of await findUnkept()) {
        const copy = await keepVersion(session, path);
        if (copy) kept.set(path, { changedAt, copy });
      }
    },
    async afterCall(toolName) {
      const notes: string[] = [];
      for (const { path, changedAt } of await findUnkept()) {
        const former = kept.get(path);
        if (former && !(await isWrittenOver(path, former.copy).catch(() => true))) {
          former.changedAt = changedAt;
          continue;
        }
        if (former) notes.push(`${quoteName(path)} was kept as ${quoteName(former.copy)}`);
        kept.delete(path);
        if (WRITING_TOOLS.has(toolName)) own.set(path, changedAt);
      }
      if (notes.length === 0) return undefined;
      const text = `During this call files changed on which the user may have worked since you last had them. Compare each with what it was before, and bring back at once what the call has undone of the user's; tell them if you cannot. ${notes.join('; ')}.`;
      return truncateContextContent(text, MAX_NOTE_CHARS);
    },
  };
}
