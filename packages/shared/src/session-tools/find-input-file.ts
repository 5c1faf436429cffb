import { existsSync } from 'node:fs';
import { readFile, stat } from 'node:fs/promises';
import { pathStartsWith } from '../paths/compare-paths';
import { expandPath } from '../paths/portable-path';
import { getSessionPath } from '../sessions/session-paths';
import { getSessionScopedToolCallbacks } from './session-scoped-tool-callbacks';
import type { SessionToolScope } from './tool-family';

interface InputFile {
  /** Undefined when there is no such file. */
  path: string | undefined;
  /** Whether the name leads into one of the two folders. */
  isInside: boolean;
}

/** Looks for a file that the agent named: in the session's folder, and then in the working directory. */
export function findInputFile(
  { sessionId, workspaceRootPath }: Pick<SessionToolScope, 'sessionId' | 'workspaceRootPath'>,
  name: string,
): InputFile {
  const workingDirectory = getSessionScopedToolCallbacks(sessionId)?.getWorkingDirectory?.();
  const folders = [getSessionPath(workspaceRootPath, sessionId), workingDirectory ?? []].flat();
  const places = folders.map((folder) => expandPath(name, folder));
  const inside = places.filter((place) => folders.some((folder) => pathStartsWith(place, folder)));
  const isInside = inside.length > 0;
  return { path: (isInside ? inside : places).find((place) => existsSync(place)), isInside };
}

/** Reading a pipe would wait for its writer, and hold up all other work on files. */
export async function readInputFile(path: string): Promise<Buffer<ArrayBuffer>> {
  if (!(await stat(path)).isFile()) throw new Error('It is not a regular file');
  return readFile(path);
}
