import type { Host } from '@ostral/host/host';
import { chooseFile, findFileToTake, hasOtherVersion } from '../attachments/own-file';

/**
 * Takes the user's own file along with the pointer. A drag cannot wait for an answer: where only the user can tell which version
 * they mean, it comes to nothing, and what they choose is shown in its folder, from where it can be dragged.
 */
export async function dragFile(
  host: Pick<Host, 'dialogs' | 'fileDrag' | 'shell'>,
  pageId: number,
  path: string,
): Promise<void> {
  if (!host.fileDrag) throw new Error('Files cannot be dragged out of this kind of window');
  if (!(await hasOtherVersion(path))) return host.fileDrag.start(pageId, await findFileToTake(path));
  const chosen = await chooseFile(host, pageId, 'Show', path);
  if (chosen) await host.shell.showItemInFolder(chosen);
}
