import { existsSync } from 'node:fs';
import { stat } from 'node:fs/promises';
import { parse } from 'node:path';
import { withDeadline } from '@ostral/core/async/with-deadline';
import { getErrorCode } from '@ostral/core/errors/error-code';
import { pathStartsWith } from '../paths/compare-paths';

/** A disk that sleeps takes some seconds to wake. An agent's work is worth that wait, a view is not. */
export const WAKE_MS = 10_000;

/** Where Macs and Linux put other disks and servers. */
const MOUNTED = /^\/(?:Volumes|mnt|media\/[^/]+|run\/user\/\d+\/gvfs)\/[^/]+/;

const outOfReach = new Set<string>();
const questions = new Map<string, { askedAt: number; answer: Promise<boolean> }>();

const diskOf = (folder: string) => MOUNTED.exec(folder)?.[0] ?? parse(folder).root;

async function answers(path: string): Promise<boolean> {
  const disk = diskOf(path);
  if (disk !== path && !(await askFor(disk).answer)) return false;
  return stat(path).then(
    () => true,
    (error) => {
      const code = getErrorCode(error) ?? '';
      // A server may show only some of its folders. Of a folder, "there is none" is an answer, too.
      return ['EACCES', 'EPERM'].includes(code) || (code === 'ENOENT' && disk !== path);
    },
  );
}

/** A disk is asked one question at a time: each would hold one of the few threads that read all files. */
function askFor(path: string) {
  const open = questions.get(path);
  if (open) return open;
  const question = { askedAt: Date.now(), answer: answers(path) };
  questions.set(path, question);
  void question.answer.then(() => questions.delete(path));
  return question;
}

/**
 * Await this before anything looks at a folder that the user chose. It may lie on a server that does not answer, where
 * each look takes half a minute, and most looks hold up the whole application.
 */
export async function findFolder(folder: string, patienceMs = 2000): Promise<void> {
  const { askedAt, answer } = askFor(folder);
  if (!(await withDeadline(answer, Math.max(0, askedAt + patienceMs - Date.now())))) {
    outOfReach.add(folder);
    return;
  }
  // Where a folder answers, so do those that hold it.
  for (const silent of outOfReach) if (pathStartsWith(folder, silent)) outOfReach.delete(silent);
}

/** Whether the path lies in a folder that did not answer in time when it was last asked for. */
export function isOutOfReach(path: string): boolean {
  return [...outOfReach].some((folder) => pathStartsWith(path, folder));
}

export function isFolderThere(folder: string): boolean {
  return !isOutOfReach(folder) && existsSync(folder);
}
