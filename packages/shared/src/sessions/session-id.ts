/*
 * Makes and checks the ids that also serve as names of session folders. A new id is the date plus
 * two random words, compared with the names of the workspace's existing folders and the ids the
 * caller has reserved. An id from outside is either refused with an error or cut down to its last
 * path segment.
 */
import { randomInt } from 'node:crypto';
import { basename } from 'node:path';
import { listSubfolders } from '../workspaces/subfolders';
import { getWorkspaceSessionsPath } from '../workspaces/workspace-paths';
import { ADJECTIVES, NOUNS } from './word-lists';

const SESSION_ID_PATTERN = /^[A-Za-z0-9_-]+$/;
const MAX_ROUNDS = 100;
const MAX_SUFFIX = 99;

/** The local date as YYMMDD. */
function generateDatePrefix(date = new Date()): string {
  return [date.getFullYear() % 100, date.getMonth() + 1, date.getDate()]
    .map((part) => String(part).padStart(2, '0'))
    .join('');
}

function getRandomElement<T>(list: readonly T[]): T {
  // `randomInt(0)` would throw a range error of its own, so the length is tested first and an
  // empty list gets the message below.
  const element = list.length > 0 ? list[randomInt(list.length)] : undefined;
  if (element === undefined) throw new Error('Cannot pick random element from an empty array');
  return element;
}

function generateHumanSlug(): string {
  return `${getRandomElement(ADJECTIVES)}-${getRandomElement(NOUNS)}`;
}

/** A readable id such as "250314-calm-harbor". */
export function generateUniqueSessionId(takenIds: Iterable<string>, date = new Date()): string {
  const taken = new Set(takenIds);
  const prefix = generateDatePrefix(date);
  for (let round = 0; round < MAX_ROUNDS; round++) {
    const base = `${prefix}-${generateHumanSlug()}`;
    if (!taken.has(base)) return base;
    // The bare pair counts as the first, so numbering starts at 2: if `250314-calm-harbor` is
    // taken, `250314-calm-harbor-2` is tried next, and after `-99` a new pair is drawn.
    for (let suffix = 2; suffix <= MAX_SUFFIX; suffix++) {
      if (!taken.has(`${base}-${suffix}`)) return `${base}-${suffix}`;
    }
  }
  const hex = randomInt(2 ** 32).toString(16);
  return `${prefix}-${generateHumanSlug()}-${hex.slice(0, 4)}`;
}

export function getExistingSessionIds(workspaceRootPath: string): Set<string> {
  return new Set(listSubfolders(getWorkspaceSessionsPath(workspaceRootPath)));
}

/** An id that is free in this workspace and is none of `reservedIds`. */
export function generateSessionId(workspaceRootPath: string, reservedIds: Iterable<string> = []): string {
  return generateUniqueSessionId([...getExistingSessionIds(workspaceRootPath), ...reservedIds]);
}

/** Throws for an id from outside that must not reach the disk. */
export function validateSessionId(value: unknown): asserts value is string {
  if (typeof value !== 'string' || !value) throw new Error('Security Error: Session ID is required');
  if (basename(value) !== value)
    throw new Error('Security Error: Invalid session ID - path traversal detected');
  // `..` equals its own basename and gets this far; it is refused because the pattern has no dot.
  if (!SESSION_ID_PATTERN.test(value)) throw new Error('Security Error: Invalid session ID format');
}

/**
 * Does not throw: `a/..` gives `..` and a number gives an empty string, so `getSessionPath` has to
 * refuse such results itself.
 */
export function sanitizeSessionId(value: unknown): string {
  return typeof value === 'string' ? basename(value) : '';
}
