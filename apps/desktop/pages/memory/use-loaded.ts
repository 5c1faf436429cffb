import { useCallback, useEffect, useRef, useState } from 'react';
import { getUserErrorMessage } from '../bridge-client/errors';

/** Runs `load`, which must be stable, on mounting and on `reload`. A failure keeps the data; an overtaken answer is dropped. */
export function useLoaded<Data>(load: () => Promise<Data>) {
  const [state, setState] = useState<{ data?: Data; error?: string }>({});
  const latestRequest = useRef(0);

  const reload = useCallback(async () => {
    const request = ++latestRequest.current;
    const answer = await load().then(
      (data) => ({ data, error: undefined }),
      (error: unknown) => ({ error: getUserErrorMessage(error) || 'Unknown error' }),
    );
    if (request === latestRequest.current) setState((current) => ({ ...current, ...answer }));
  }, [load]);
  useEffect(() => void reload(), [reload]);

  return { ...state, reload };
}
