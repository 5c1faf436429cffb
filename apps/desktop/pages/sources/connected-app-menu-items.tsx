/*
 * Renders the menu entries for a connected app, a disconnect that asks for confirmation and an
 * optional reconnect, so that a dropdown and a right-click menu can share them. The caller picks
 * the menu family and supplies the callbacks.
 */
import { RefreshCw, Unplug } from 'lucide-react';
import { ContextMenuRow, ContextMenuSeparator } from '../ui/context-menu';
import { DropdownItem, DropdownSeparator } from '../ui/dropdown-menu';
import { useTwoSteps } from '../ui/use-two-steps';

/**
 * Both families offer the same two keys, so the component can take its parts by name. A new kind
 * of menu needs both.
 */
const MENU_PARTS = {
  dropdown: { Item: DropdownItem, Separator: DropdownSeparator },
  context: { Item: ContextMenuRow, Separator: ContextMenuSeparator },
};

interface ConnectedAppMenuItemsProps {
  menu: keyof typeof MENU_PARTS;
  onDelete(): void;
  /** Offered only when given. */
  onReconnect?(): void;
}

export function ConnectedAppMenuItems({ menu, onDelete, onReconnect }: ConnectedAppMenuItemsProps) {
  const { Item, Separator } = MENU_PARTS[menu];
  // The hook stands between the entry and onDelete; its armed flag turns the label into the
  // confirmation question.
  const { armed, onSelect } = useTwoSteps(onDelete);
  return (
    <>
      <Item variant="destructive" onSelect={onSelect}>
        <Unplug />
        {armed ? 'Confirm disconnect?' : 'Disconnect'}
      </Item>
      {onReconnect && (
        <>
          <Separator />
          <Item className="text-success-text" onClick={onReconnect}>
            <RefreshCw />
            Reconnect
          </Item>
        </>
      )}
    </>
  );
}
