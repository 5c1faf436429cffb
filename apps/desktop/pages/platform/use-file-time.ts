import { useEffect, useState } from 'react';
import { create } from 'zustand';
import { ipcClient } from '../bridge-client/ipc-client';
import { rpc } from '../bridge-client/requests';
import { useLatest } from '../ui/use-latest';

/** The clocks of a server and of a USB stick. */
const CLOCK_TOLERANCE_MS = 2000;

/** When the user last came back to the window, perhaps from a program in which they have changed a file that it shows. */
const useReturn = create(() => ({ at: Date.now() }));
window.addEventListener('focus', () => useReturn.setState({ at: Date.now() }));

/** Also of a file at which a page may not look, as on another disk, if the chat has a copy of it. */
export const readFileTime = (sessionId: string, path: string): Promise<{ modifiedAt: number }> =>
  ipcClient.readFileStats(path).catch(async (error: unknown) => {
    const copy = await rpc('session.findCopy', { sessionId, path });
    if (copy) return copy;
    throw error;
  });

/** When the file was last changed, as of the user's last return to the window. Zero when nobody can tell. */
export function useFileTime(
  path: string | undefined,
  readStats: ((path: string) => Promise<{ modifiedAt: number }>) | undefined,
): number | undefined {
  const returnedAt = useReturn(({ at }) => at);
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

/** The same, if that was after the time given, as when an agent handed the file over. */
export function useLaterFileTime(since: number, ...file: Parameters<typeof useFileTime>): number | undefined {
  const time = useFileTime(...file);
  return time && time > since + CLOCK_TOLERANCE_MS ? time : undefined;
}
