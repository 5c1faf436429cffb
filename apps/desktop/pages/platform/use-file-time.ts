import { useEffect, useState } from 'react';
import { useLatest } from '../ui/use-latest';
import { useReturnedAt } from './use-returned-at';

/** When the file was last changed, as of the user's last return to the window. Zero when nobody can tell. */
export function useFileTime(
  path: string | undefined,
  readStats: ((path: string) => Promise<{ modifiedAt: number }>) | undefined,
): number | undefined {
  const returnedAt = useReturnedAt();
  const [known, setKnown] = useState<{ path: string; time: number }>();
  const latestRead = useLatest(readStats);

  // Looks again at each return.
  useEffect(() => {
    if (!path) return;
    const learn = (time: number) =>
      setKnown((earlier) => (earlier?.path === path && earlier.time === time ? earlier : { path, time }));
    latestRead.current?.(path).then(
      ({ modifiedAt }) => learn(modifiedAt),
      () => learn(0),
    );
  }, [path, latestRead, returnedAt]);

  return known?.path === path ? known?.time : undefined;
}
