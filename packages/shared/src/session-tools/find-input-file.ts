import { existsSync } from 'node:fs';
import { readFile, stat } from 'node:fs/promises';
import { getEngineProjectsDir } from '../agent/launch/sdk-config';
import { pathStartsWith } from '../paths/compare-paths';
import { findByReading } from '../paths/find-by-reading';
import { expandPath } from '../paths/portable-path';
import { getSessionPath } from '../sessions/session-paths';
import { getSessionScopedToolCallbacks } from './session-scoped-tool-callbacks';
import type { SessionToolScope } from './tool-family';

interface InputFile {
  /** Undefined when there is no such file. */
  path: string | undefined;
  /** Whether the name leads into one of the two folders, or to a large output that the engine has saved. */
  isInside: boolean;
}

/** Finds what the agent named by its full path, or by its path in the session's folder or in the working directory. */
export async function findInputFile(
  { sessionId, workspaceRootPath }: Pick<SessionToolScope, 'sessionId' | 'workspaceRootPath'>,
  name: string,
): Promise<InputFile> {
  const workingDirectory = getSessionScopedToolCallbacks(sessionId)?.getWorkingDirectory?.();
  const folders = [getSessionPath(workspaceRootPath, sessionId), workingDirectory ?? []].flat();
  const places = [
    ...new Set(await Promise.all(folders.map((folder) => findByReading(expandPath(name, folder))))),
  ];
  const allowed = [...folders, getEngineProjectsDir()];
  const inside = places.filter((place) => allowed.some((folder) => pathStartsWith(place, folder)));
  const isInside = inside.length > 0;
  const found = (isInside ? inside : places).filter((place) => existsSync(place));
  if (found.length > 1)
    throw new Error(`There are two files of this name. Give the full path of one: ${found.join(' or ')}`);
  return { path: found[0], isInside };
}

/** Reading a pipe would wait for its writer, and hold up all other work on files. */
export async function readInputFile(path: string): Promise<Buffer<ArrayBuffer>> {
  if (!(await stat(path)).isFile()) throw new Error('It is not a regular file');
  return readFile(path);
}
