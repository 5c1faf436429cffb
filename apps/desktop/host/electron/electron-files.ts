/*
 * Connects files to the desktop: opens them, shows them in the file manager, drags them out of a
 * page and renders their thumbnails. Bad paths make the shell calls reject, while a drag without a
 * file icon goes ahead with a transparent one.
 */
import { access } from 'node:fs/promises';
import { app, nativeImage, shell } from 'electron';
import type { FileDragFacet, ShellFacet, ThumbnailsFacet } from '../facets/shell';
import type { FindWindow } from './electron-dialogs';

export const electronShell: ShellFacet = {
  openExternal: (url) => shell.openExternal(url),
  async openPath(path) {
    await access(path);
    // Electron resolves with the error text instead of rejecting, so the text is turned into an
    // error here.
    const failure = await shell.openPath(path);
    if (failure) throw new Error(failure);
  },
  async showItemInFolder(path) {
    // Electron does nothing then, or shows another folder, and says neither.
    await access(path);
    shell.showItemInFolder(path);
  },
};

export function createElectronFileDrag(findWindow: FindWindow): FileDragFacet {
  // Four bytes make one pixel, and zeros leave it fully transparent. It gives the drag an image
  // that is not empty.
  const transparentIcon = () => nativeImage.createFromBitmap(Buffer.alloc(4), { width: 1, height: 1 });
  return {
    async start(pageId, file) {
      const icon = await app.getFileIcon(file, { size: 'normal' }).catch(() => undefined);
      // The window is looked up after the icon was awaited, so one that closed meanwhile simply
      // gets no drag.
      findWindow(pageId)?.webContents.startDrag({
        file,
        icon: icon?.isEmpty() === false ? icon : transparentIcon(),
      });
    },
  };
}

export const createSystemThumbnail: ThumbnailsFacet['createFromFile'] = async (path, size) => {
  const image = await nativeImage.createThumbnailFromPath(path, size);
  return image.isEmpty() ? null : image.toPNG();
};
