/*
 * Turns a reader that returns a promise into a state that a component can render. The effect
 * starts a read when the path changes and stores the answer together with its path, and the render
 * compares that path with the wanted one. An answer to an earlier path therefore counts as still
 * loading.
 */
import { useEffect, useState } from 'react';
import { getUserErrorMessage } from '../../bridge-client/errors';
import { useLatest } from '../../ui/use-latest';

export type FileReader<Content> = (path: string) => Promise<Content>;

type LoadedFile<Content> =
  | { status: 'idle' | 'loading'; data?: undefined; error?: undefined }
  | { status: 'success'; data: Content; error?: undefined }
  | { status: 'error'; data?: undefined; error: string };

/** Reads a file once per path. Idle without a path or a reader; an answer that is no longer wanted is dropped. */
export function useLoadedFile<Content>(
  path: string | undefined,
  read: FileReader<Content> | undefined,
  failureText: string,
): LoadedFile<Content> {
  const [answer, setAnswer] = useState<{ path: string; file: LoadedFile<Content> }>();
  // Held in a ref so that a caller may pass a new function on each render without starting another
  // read.
  const latestRead = useLatest(read);
  // Empty without a reader, so the effect runs again once one arrives.
  const wantedPath = read && path;

  useEffect(() => {
    if (!wantedPath) return;
    let wanted = true;
    const settle = (file: LoadedFile<Content>) => wanted && setAnswer({ path: wantedPath, file });
    latestRead.current?.(wantedPath).then(
      (data) => settle({ status: 'success', data }),
      (error) => settle({ status: 'error', error: getUserErrorMessage(error) || failureText }),
    );
    return () => {
      wanted = false;
      setAnswer(undefined);
    };
  }, [wantedPath, latestRead, failureText]);

  if (!wantedPath) return { status: 'idle' };
  return answer?.path === wantedPath ? answer.file : { status: 'loading' };
}
