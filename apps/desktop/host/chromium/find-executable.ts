import { delimiter, isAbsolute, join } from 'node:path';
import { isExecutable } from '../executable';

/** The first candidate that can be run. A bare name is looked for along the search path. */
export function findExecutable(
  candidates: string[],
  env: NodeJS.ProcessEnv = process.env,
  isUsable = isExecutable,
): string | undefined {
  const folders = (env.PATH ?? '').split(delimiter).filter(isAbsolute);
  return candidates
    .flatMap((candidate) =>
      isAbsolute(candidate) ? [candidate] : folders.map((dir) => join(dir, candidate)),
    )
    .find(isUsable);
}
