/*
 * Handles the menu commands that pages send over channels. Window commands act on the window whose
 * id comes with the call, and do nothing if it no longer exists, while zoom goes to the shared
 * handlers.
 */
import type { Host } from '@ostral/host/host';
import type { Zoom } from '../window/zoom';

const EDIT_CHANNELS = [
  ['MENU_UNDO', 'undo'],
  ['MENU_REDO', 'redo'],
  ['MENU_CUT', 'cut'],
  ['MENU_COPY', 'copy'],
  ['MENU_PASTE', 'paste'],
  ['MENU_SELECT_ALL', 'selectAll'],
] as const;

/** The commands of the menus that pages draw themselves. */
export function registerMenuChannels({ app, channels, windows }: Host, zoom: Zoom): void {
  channels.handle('MENU_QUIT', () => app.quit());
  channels.handle('MENU_MINIMIZE', ({ id }) => windows.get(id)?.minimize());
  // Works as a toggle: a second call brings a maximized window back to its former size.
  channels.handle('MENU_MAXIMIZE', ({ id }) => {
    const window = windows.get(id);
    if (window?.isMaximized()) window.restore();
    else window?.maximize();
  });
  channels.handle('MENU_ZOOM_IN', zoom.zoomIn);
  channels.handle('MENU_ZOOM_OUT', zoom.zoomOut);
  channels.handle('MENU_ZOOM_RESET', zoom.zoomReset);
  channels.handle('MENU_TOGGLE_DEVTOOLS', ({ id }) => windows.get(id)?.toggleDevTools());
  for (const [key, command] of EDIT_CHANNELS)
    channels.handle(key, ({ id }) => windows.get(id)?.runEditCommand(command));
}
