import type { EditCommand } from './windows';

export type MenuRole =
  | EditCommand
  | 'about'
  | 'hide'
  | 'hideOthers'
  | 'unhide'
  | 'quit'
  | 'close'
  | 'minimize'
  | 'zoom'
  | 'front'
  | 'reload'
  | 'forceReload'
  | 'toggleDevTools';

export type MenuItem =
  | { type: 'separator' }
  | { role: MenuRole; label?: string; enabled?: boolean }
  | { label: string; accelerator?: string; enabled?: boolean; click(): void }
  | { label: string; submenu: MenuItem[] };

export interface ContextMenuRequest {
  /** Empty when no link was clicked. */
  linkUrl: string;
  selectionText: string;
  isEditable: boolean;
  editFlags: { canCut: boolean; canCopy: boolean; canPaste: boolean };
  copyText(text: string): void;
  /** Opens the developer tools at the clicked point. */
  inspectElement(): void;
}

/** Native menus. Without them, text fields and selections get the web engine's own context menu. */
export interface MenusFacet {
  setApplicationMenu(items: MenuItem[] | null): void;
  /** Pops up what `build` answers for each request of that window's page, unless that is empty. */
  setContextMenu(windowId: number, build: (request: ContextMenuRequest) => MenuItem[]): void;
}
