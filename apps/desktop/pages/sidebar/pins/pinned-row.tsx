/*
 * Gives pinned sidebar items their common row and context menu. A click on the row and the first
 * menu entry run the same onAction, and the last entry unpins the item.
 */
import { PinOff } from 'lucide-react';
import type { ReactNode } from 'react';
import {
  ContextMenu,
  ContextMenuPanel,
  ContextMenuRow,
  ContextMenuSeparator,
  ContextMenuTrigger,
} from '../../ui/context-menu';
import { SidebarRow } from '../sidebar-row';

interface PinnedRowProps {
  icon: ReactNode;
  name: string;
  /** The menu's entry for what a click does. */
  actionLabel: ReactNode;
  /**
   * Disables both the row and the menu entry for the action, so it cannot be started twice.
   * Unpinning stays possible meanwhile.
   */
  busy?: boolean;
  onAction: () => void;
  onUnpin: () => void;
}

export function PinnedRow({ icon, name, actionLabel, busy = false, onAction, onUnpin }: PinnedRowProps) {
  return (
    <ContextMenu>
      <ContextMenuTrigger asChild>
        <SidebarRow aria-busy={busy} disabled={busy} className="disabled:opacity-60" onClick={onAction}>
          {icon}
          <span className="truncate">{name}</span>
        </SidebarRow>
      </ContextMenuTrigger>
      <ContextMenuPanel>
        <ContextMenuRow disabled={busy} onClick={onAction}>
          {actionLabel}
        </ContextMenuRow>
        <ContextMenuSeparator />
        <ContextMenuRow onClick={onUnpin}>
          <PinOff />
          Unpin from Sidebar
        </ContextMenuRow>
      </ContextMenuPanel>
    </ContextMenu>
  );
}
