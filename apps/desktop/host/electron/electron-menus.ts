/*
 * Turns plain item lists into the application menu and the context menus of windows. A context
 * menu is built anew at each right click from what lies under the pointer, and none appears if the
 * builder returns no items.
 */
import { clipboard, Menu } from 'electron';
import type { MenusFacet } from '../facets/menus';
import type { FindWindow } from './electron-dialogs';

export function createElectronMenus(findWindow: FindWindow): MenusFacet {
  return {
    // A null list skips the template and reaches Electron as null, which suppresses the default
    // menu.
    setApplicationMenu: (items) => Menu.setApplicationMenu(items && Menu.buildFromTemplate(items)),
    setContextMenu(windowId, build) {
      const window = findWindow(windowId);
      // Each call adds a listener and none is removed, so a window should be given its builder
      // once.
      window?.webContents.on(
        'context-menu',
        (_event, { linkURL, selectionText, isEditable, editFlags, x, y }) => {
          const items = build({
            linkUrl: linkURL,
            selectionText,
            isEditable,
            editFlags,
            copyText: (text) => void clipboard.writeText(text),
            // These are the coordinates of the click that built this menu, so the inspector opens
            // on the element under it.
            inspectElement: () => window.webContents.inspectElement(x, y),
          });
          if (items.length > 0) Menu.buildFromTemplate(items).popup({ window });
        },
      );
    },
  };
}
