/*
 * Lets the browser write each download into a staging folder, then copies it to the place the user
 * picks. The start of a download records its name under its guid, and its end takes that name out
 * and begins the save. The staged file is removed whether the save succeeds, fails or is declined.
 */
import { rm } from 'node:fs/promises';
import { basename, join } from 'node:path';
import type { DialogsFacet } from '../facets/dialogs';
import { saveCopy } from '../save-copy';
import type { Session } from './devtools-pipe';

/** Asks where each file that a page offers is to go, as a desktop application does. */
export async function saveDownloads(root: Session, stagingDir: string, dialogs: DialogsFacet): Promise<void> {
  // Holds downloads that have begun but not ended. Removing the entry at the end means that a
  // repeated final event saves nothing twice.
  const names = new Map<string, string>();

  async function save(staged: string, name: string, isWhole: boolean): Promise<void> {
    try {
      // Nobody can cancel a download here, so the browser has failed to write it.
      if (!isWhole) throw new Error('It could not be written. Check that your disk has room for it.');
      const target = await dialogs.saveFile({ title: 'Save File', defaultPath: name });
      if (target) await saveCopy(staged, target);
    } catch (error) {
      const detail = error instanceof Error ? error.message : String(error);
      await dialogs.showMessageBox({
        type: 'error',
        message: `Could not save ${name}`,
        detail,
        buttons: ['OK'],
      });
    } finally {
      await rm(staged, { force: true });
    }
  }

  // Folders in a suggested name are dropped, so "a/b.pdf" is offered as "b.pdf".
  root.on('Browser.downloadWillBegin', ({ guid, suggestedFilename }) =>
    names.set(guid, basename(suggestedFilename)),
  );
  root.on('Browser.downloadProgress', ({ guid, state }) => {
    const name = names.get(guid);
    if (state === 'inProgress' || name === undefined) return;
    names.delete(guid);
    // The browser names the staged file after the guid. The save is not awaited, so several
    // downloads can be asked about independently.
    void save(join(stagingDir, guid), name, state === 'completed');
  });
  // Leftovers must go before the browser is given the folder, or a running download could be
  // deleted with them.
  await rm(stagingDir, { recursive: true, force: true });
  await root.send('Browser.setDownloadBehavior', {
    behavior: 'allowAndName',
    downloadPath: stagingDir,
    eventsEnabled: true,
  });
}
