/*
 * Brings the content of one workspace folder into another. Sessions, connectors and skills are
 * copied folder by folder, where a time function decides whether the source's copy is newer than
 * the target's. Automations and their runs are merged by record instead. The source folders are
 * not removed here.
 */
import { cpSync, existsSync, statSync } from 'node:fs';
import { basename, dirname, join } from 'node:path';
import { z } from 'zod';
import { readJsonFileSync } from '../files/read-json';
import { migrateLegacySessionJsonl } from '../sessions/legacy/jsonl-migration';
import { readOstralSidecar } from '../sessions/sidecar';
import { mergeAutomationRuns, mergeAutomations } from './merge-automations';
import { listSubfolders } from './subfolders';
import {
  getWorkspaceConnectorsPath,
  getWorkspaceSessionsPath,
  getWorkspaceSkillsPath,
} from './workspace-paths';

/** How many of each were copied. */
interface MergeResult {
  sessions: number;
  connectors: number;
  skills: number;
  automations: number;
  automationRuns: number;
}

type TimeOf = (folder: string) => number;

/** The time that a folder's own record states, or else its modification time. */
function recordedTime(read: (folder: string) => number | undefined): TimeOf {
  // A folder that is gone counts as time 0, older than anything with a real time.
  const modifiedAt = (folder: string) => statSync(folder, { throwIfNoEntry: false })?.mtimeMs ?? 0;
  return (folder) => {
    try {
      return read(folder) ?? modifiedAt(folder);
    } catch {
      // An unreadable record must not stop the merge, so it falls back to the modification time as
      // well.
      return modifiedAt(folder);
    }
  };
}

const sessionTime = recordedTime((sessionDir) => {
  // Two levels up from `<root>/<sessions folder>/<id>`, so this relies on the sessions folder
  // lying directly in the root.
  const root = dirname(dirname(sessionDir));
  const sessionId = basename(sessionDir);
  let sidecar = readOstralSidecar(root, sessionId);
  if (!sidecar) {
    // A session without a sidecar may be in the older format. Migrating it first lets its recorded
    // time be read, which means that comparing can write to the session's folder.
    migrateLegacySessionJsonl(root, sessionId, { sessionDir });
    sidecar = readOstralSidecar(root, sessionId);
  }
  return sidecar?.lastMessageAt ?? sidecar?.lastUsedAt ?? sidecar?.createdAt;
});

const connectorTimes = z.object({ updatedAt: z.number().optional(), createdAt: z.number().optional() });

const connectorTime = recordedTime((folder) => {
  // Throws on missing or malformed settings, which `recordedTime` answers with the modification
  // time.
  const { updatedAt, createdAt } = connectorTimes.parse(readJsonFileSync(join(folder, 'config.json')));
  return updatedAt ?? createdAt;
});

/** Copies the subfolders that the target lacks or holds in an older state. */
function mergeDirItems(source: string, target: string, timeOf: TimeOf): number {
  let copied = 0;
  for (const name of listSubfolders(source)) {
    const from = join(source, name);
    const to = join(target, name);
    // On equal times the target's folder stays. Times are compared only when both exist, so a
    // constant 0 means that an existing folder is kept.
    if (existsSync(to) && timeOf(from) <= timeOf(to)) continue;
    // Copies over an existing folder without emptying it: files of the same name are replaced, and
    // those only the target has remain. Links keep their stored text, so relative ones are not
    // rewritten to point back into the source.
    cpSync(from, to, { recursive: true, verbatimSymlinks: true });
    copied++;
  }
  return copied;
}

export function mergeWorkspaceContent(source: string, target: string): MergeResult {
  const merge = (folderOf: (root: string) => string, timeOf: TimeOf) =>
    mergeDirItems(folderOf(source), folderOf(target), timeOf);
  return {
    sessions: merge(getWorkspaceSessionsPath, sessionTime),
    connectors: merge(getWorkspaceConnectorsPath, connectorTime),
    // Skills record no time, so one that the target has is never replaced.
    skills: merge(getWorkspaceSkillsPath, () => 0),
    automations: mergeAutomations(source, target),
    automationRuns: mergeAutomationRuns(source, target),
  };
}
