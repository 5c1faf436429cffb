import type { SessionEntry } from '@ostral/core/transcript/session-entry';
import { createContext, useContext } from 'react';
import type { PlatformActions } from '../platform/platform-actions';
import { useLaterFileTime } from '../platform/use-file-time';

/** When the row of the chat was written in which a file is shown, if anybody knows. The file may be newer. */
export const WrittenAtContext = createContext<SessionEntry['timestamp']>(undefined);

/** When a file was last changed, in words, if that was after the chat showed it. */
export function useLaterChange(
  path: string | undefined,
  { onReadFileStats }: Pick<PlatformActions, 'onReadFileStats'>,
): string | undefined {
  const writtenAt = useContext(WrittenAtContext);
  const changedAt = useLaterFileTime(new Date(writtenAt ?? Number.NaN).getTime(), path, onReadFileStats);
  if (!changedAt) return undefined;
  return new Date(changedAt).toLocaleString(undefined, { dateStyle: 'medium', timeStyle: 'short' });
}
