import { getWorkspaces } from '@ostral/shared/config/workspaces';
import { setAsideDamagedSidecars } from '@ostral/shared/sessions/damaged-sidecars';
import { OSTRAL_SIDECAR_FILENAME } from '@ostral/shared/sessions/session-paths';
import type { Services } from '../services';

/** More would not fit in a dialog. The log names them all. */
const MAX_FILES_NAMED = 5;

/** Tells the user of the chats that the loading of sessions had to leave out. */
export function reportDamagedChats({ host, sessionManager }: Services): void {
  const isLoaded = (sessionId: string) => sessionManager.context.sessions.has(sessionId);
  const kept = getWorkspaces().flatMap(({ rootPath }) => setAsideDamagedSidecars(rootPath, isLoaded));
  if (kept.length === 0) return;
  void host.dialogs.showMessageBox({
    type: 'warning',
    message:
      kept.length === 1
        ? 'A chat is missing from the list because one of its files is damaged.'
        : `${kept.length} chats are missing from the list because their files are damaged.`,
    detail: [
      `Nothing was deleted. To get a chat back, quit, correct its file or restore it from a backup, and name it ${OSTRAL_SIDECAR_FILENAME} again.`,
      ...kept.slice(0, MAX_FILES_NAMED),
      ...(kept.length > MAX_FILES_NAMED ? ['The log names the others.'] : []),
    ].join('\n\n'),
    buttons: ['OK'],
  });
}
