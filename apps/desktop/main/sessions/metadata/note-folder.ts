import { stat } from 'node:fs/promises';
import { isOutOfReach } from '@ostral/shared/files/folder-reach';
import { expandPath } from '@ostral/shared/paths/portable-path';
import type { SessionContext } from '../session-context';
import type { SessionInstance } from '../session-instance';
import { saveBasics } from './session-changes';

/**
 * Tells a folder that was renamed, and chosen anew, from another one, so that links into it lead to its present place. The
 * caller has awaited the folder with all the patience that it is worth.
 */
export async function noteFolder(context: SessionContext, session: SessionInstance): Promise<void> {
  if (!session.workingDirectory) return;
  const path = expandPath(session.workingDirectory);
  const stats = isOutOfReach(path) ? undefined : await stat(path, { bigint: true }).catch(() => undefined);
  if (!stats) return;
  // A new folder can get the number of one that was deleted.
  const id = `${stats.ino}-${stats.birthtimeNs}`;
  const { folders = [] } = session;
  const latest = folders.at(-1);
  if (latest?.path === path && latest.id === id) return;
  session.folders = [...folders.filter((folder) => folder.path !== path), { path, id }];
  saveBasics(context, session, { folders: session.folders });
}
