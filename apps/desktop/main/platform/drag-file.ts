import type { Host } from '@ostral/host/host';
import { findFileToTake } from '../attachments/own-file';

/** Takes the user's own file along with the pointer. */
export async function dragFile(
  { fileDrag }: Pick<Host, 'fileDrag'>,
  pageId: number,
  path: string,
): Promise<void> {
  if (!fileDrag) throw new Error('Files cannot be dragged out of this kind of window');
  return fileDrag.start(pageId, await findFileToTake(path));
}
