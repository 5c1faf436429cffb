import { useCallback, useEffect, useReducer, useState } from 'react';
import { getUserErrorMessage } from '../../bridge-client/errors';
import { usePlatformActionsContext } from '../../platform/platform-actions';
import { useFileTime } from '../../platform/use-file-time';
import { useLatest } from '../../ui/use-latest';
import type { FileReader } from './use-loaded-file';

export interface PreviewLoadState<Content> {
  cache: ReadonlyMap<string, Content>;
  loadingSrc?: string;
  error?: string;
}

type PreviewLoadAction<Content> =
  | { type: 'loading'; src: string }
  | { type: 'loaded'; src: string; value: Content }
  | { type: 'failed'; src: string; message: string }
  | { type: 'clear-error' };

function previewLoadReducer<Content>(
  state: PreviewLoadState<Content>,
  action: PreviewLoadAction<Content>,
): PreviewLoadState<Content> {
  if (action.type === 'clear-error') return state.error ? { ...state, error: undefined } : state;
  if (action.type === 'loading') return { cache: state.cache, loadingSrc: action.src };
  const cache = action.type === 'loaded' ? new Map(state.cache).set(action.src, action.value) : state.cache;
  // A late answer for an item that the user has left says nothing about the one now shown.
  if (action.src !== state.loadingSrc) return { ...state, cache };
  return { cache, error: action.type === 'failed' ? action.message : undefined };
}

/**
 * The files of one preview block. The wanted one is read unless it is cached as it is now; reads are never cancelled.
 */
export function usePreviewLoad<Content>(
  src: string,
  read: FileReader<Content> | undefined,
  failureText: string,
) {
  const [state, dispatch] = useReducer(previewLoadReducer<Content>, { cache: new Map() });
  const [reads] = useState(() => new Map<string, Promise<Content>>());
  const latestRead = useLatest(read);

  /** Answers from an earlier read of the path unless that one failed. Undefined when there is no reader. */
  const load = useCallback(
    (path: string): Promise<Content> | undefined => {
      const earlier = reads.get(path);
      if (earlier) return earlier;
      const reading = latestRead.current?.(path);
      if (!reading) return undefined;
      reads.set(path, reading);
      reading.then(
        (value) => dispatch({ type: 'loaded', src: path, value }),
        (error) => {
          reads.delete(path);
          dispatch({ type: 'failed', src: path, message: getUserErrorMessage(error) || failureText });
        },
      );
      return reading;
    },
    [reads, latestRead, failureText],
  );

  const { onReadFileStats } = usePlatformActionsContext();
  const time = useFileTime(src, onReadFileStats);
  const [times] = useState(() => new Map<string, number>());
  useEffect(() => {
    if (time === undefined) return;
    const readAt = times.get(src) ?? time;
    times.set(src, time);
    if (readAt === time) return;
    reads.delete(src);
    void load(src);
  }, [src, time, times, reads, load]);

  const canRead = Boolean(src && read);
  const isCached = state.cache.has(src);
  useEffect(() => {
    if (isCached || !canRead) return dispatch({ type: 'clear-error' });
    dispatch({ type: 'loading', src });
    void load(src);
  }, [src, isCached, canRead, load]);

  return { state, load };
}
