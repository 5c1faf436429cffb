import { appendFileSync, existsSync, readFileSync } from 'node:fs';
import { lenient, lenientList } from '@ostral/core/json/lenient';
import { z } from 'zod';
import { isWhole } from '../config/settings-file';
import { atomicWriteFileSync } from '../files/atomic-write';
import { readJsonFileSync } from '../files/read-json';
import { keepCopy, setAside } from '../files/set-aside';
import { getWorkspaceAutomationConfigPath, getWorkspaceAutomationRunsPath } from './workspace-paths';

// Records are copied whole: only what decides the merge is looked at. One without an id costs no other its place.
const automationsFile = z.object({
  version: lenient(z.number()),
  automations: lenientList(z.looseObject({ id: z.string(), updatedAt: lenient(z.number()) })),
});
const runRecord = z.object({ id: z.string().min(1) });

function readAutomations(path: string) {
  try {
    return automationsFile.parse(readJsonFileSync(path));
  } catch {
    return null;
  }
}

/** Adds the automations the target lacks and replaces those it holds in an older state. */
export function mergeAutomations(sourceRoot: string, targetRoot: string): number {
  const source = readAutomations(getWorkspaceAutomationConfigPath(sourceRoot));
  if (!source?.automations.length) return 0;

  const targetPath = getWorkspaceAutomationConfigPath(targetRoot);
  const target = readAutomations(targetPath);
  if (!target) setAside(targetPath);
  else if (!isWhole(automationsFile, readJsonFileSync(targetPath))) keepCopy(targetPath);

  const byId = new Map(target?.automations.map((automation) => [automation.id, automation]));
  let merged = 0;
  for (const automation of source.automations) {
    const held = byId.get(automation.id);
    if (held && (automation.updatedAt ?? 0) <= (held.updatedAt ?? 0)) continue;
    byId.set(automation.id, automation);
    merged++;
  }
  const file = { version: target?.version ?? source.version ?? 1, automations: [...byId.values()] };
  atomicWriteFileSync(targetPath, `${JSON.stringify(file, null, 2)}\n`);
  return merged;
}

function parseRuns(history: string): { id: string; line: string }[] {
  return history.split('\n').flatMap((line) => {
    try {
      return { id: runRecord.parse(JSON.parse(line)).id, line: line.trim() };
    } catch {
      return [];
    }
  });
}

const readHistory = (path: string) => (existsSync(path) ? readFileSync(path, 'utf8') : '');

/** Appends every line of the runs that the target's history does not know. */
export function mergeAutomationRuns(sourceRoot: string, targetRoot: string): number {
  const targetPath = getWorkspaceAutomationRunsPath(targetRoot);
  const history = readHistory(targetPath);
  const known = new Set(parseRuns(history).map(({ id }) => id));
  const added = parseRuns(readHistory(getWorkspaceAutomationRunsPath(sourceRoot))).filter(
    ({ id }) => !known.has(id),
  );
  if (added.length === 0) return 0;

  // Without this a last line that lacks its line break would swallow the first new record.
  const separator = history && !history.endsWith('\n') ? '\n' : '';
  appendFileSync(targetPath, separator + added.map(({ line }) => `${line}\n`).join(''));
  return added.length;
}
