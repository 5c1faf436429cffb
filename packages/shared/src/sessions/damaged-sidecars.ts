import { readFileSync } from 'node:fs';
import { isRecord } from '@ostral/core/json/is-record';
import { stripBom } from '@ostral/core/json/safe-json-parse';
import { tryParseJson } from '@ostral/core/json/try-parse-json';
import { setAside } from '../files/set-aside';
import { ostralSidecarPath } from './session-paths';
import { listSessionFolders } from './storage';

function isDamaged(sidecarPath: string): boolean {
  try {
    return !isRecord(tryParseJson(stripBom(readFileSync(sidecarPath, 'utf8'))));
  } catch {
    // A file that cannot be opened just now may well be whole.
    return false;
  }
}

/**
 * A listing passes over a session whose sidecar is damaged. This sets each such file aside, so that it is found
 * only once, and answers where they went. The sidecars of loaded sessions are not read again.
 */
export function setAsideDamagedSidecars(
  workspaceRootPath: string,
  isLoaded: (sessionId: string) => boolean,
): string[] {
  return listSessionFolders(workspaceRootPath)
    .filter((sessionId) => !isLoaded(sessionId))
    .map((sessionId) => ostralSidecarPath(workspaceRootPath, sessionId))
    .filter(isDamaged)
    .flatMap((path) => setAside(path) ?? []);
}
