import type { SessionEntry } from '@ostral/core/transcript/session-entry';
import { createContext, useContext } from 'react';
import type { PlatformActions } from '../platform/platform-actions';
import { useFileTime } from '../platform/use-file-time';

/** The clocks of a server and of a USB stick. */
const CLOCK_TOLERANCE_MS = 2000;

/** When the row of the chat was written in which a file is shown, if anybody knows. The file may be newer. */
export const WrittenAtContext = createContext<SessionEntry['timestamp']>(undefined);

/** When a file was last changed, in words, if that was after the chat showed it. */
export function useLaterChange(
  path: string | undefined,
  { onReadFileStats }: Pick<PlatformActions, 'onReadFileStats'>,
): string | undefined {
  const changedAt = useFileTime(path, onReadFileStats);
  const writtenAt = useContext(WrittenAtContext);
  if (!writtenAt || !changedAt || changedAt <= new Date(writtenAt).getTime() + CLOCK_TOLERANCE_MS)
    return undefined;
  return new Date(changedAt).toLocaleString(undefined, { dateStyle: 'medium', timeStyle: 'short' });
}
