/*
 * Builds right-click menus on Radix, with single-key shortcuts added. A panel owns a map from key
 * to action and shares it through context; its items enter themselves while mounted, and the
 * panel's key handler looks the pressed key up, runs the action and closes the menu. The `Base`
 * components carry the behaviour and the full-size look, and the `Panel` and `Row` variants only
 * add compact classes on top.
 */
import { ChevronRight } from 'lucide-react';
import { ContextMenu as Primitive } from 'radix-ui';
import {
  type ComponentProps,
  createContext,
  type KeyboardEvent,
  useContext,
  useEffect,
  useState,
} from 'react';
import { cn } from './cn';
import {
  COMPACT_PANEL,
  COMPACT_ROW,
  DESTRUCTIVE_ROW,
  MENU_PANEL,
  MENU_ROW,
  MENU_SEPARATOR,
  type MenuRowOptions,
} from './menu-style';
import { MenuSurface } from './menu-surface';
import { useLatest } from './use-latest';
import { writeWherePressed } from './write-where-pressed';

type PanelProps = ComponentProps<typeof Primitive.Content>;
type SubTriggerProps = ComponentProps<typeof Primitive.SubTrigger> & Pick<MenuRowOptions, 'inset'>;

interface ItemProps extends Omit<ComponentProps<typeof Primitive.Item>, 'onClick'>, MenuRowOptions {
  /** One key that runs `onClick` while the menu is open. */
  shortcut?: string;
  /**
   * Replaces the Radix signature: the handler gets no event, since a shortcut can run it without a
   * click.
   */
  onClick?: () => void;
}

/** The open menu's actions by lower-case key. */
const ShortcutsContext = createContext<Map<string, () => void> | null>(null);

export const ContextMenu = Primitive.Root;
export const ContextMenuTrigger = Primitive.Trigger;
export const ContextMenuSub = Primitive.Sub;

export function ContextMenuBase({ className, onKeyDown, onCloseAutoFocus, children, ...props }: PanelProps) {
  // Made once for each mounted panel and changed in place. No render depends on its contents; they
  // are read only when a key is pressed.
  const [shortcuts] = useState(() => new Map<string, () => void>());

  function handleKeyDown(event: KeyboardEvent<HTMLDivElement>) {
    onKeyDown?.(event);
    const action = shortcuts.get(event.key.toLowerCase());
    // Shift is let through: Shift+R arrives as "R" and is looked up as "r". With Cmd, Ctrl or Alt
    // held, the key belongs to some other command.
    if (!action || event.metaKey || event.ctrlKey || event.altKey) return;
    // Radix skips its own key handling for a prevented event, so the letter does not also jump to
    // a row by its first character.
    event.preventDefault();
    action();
    // A context menu cannot be closed through a prop, only the way a user would close it.
    event.currentTarget.dispatchEvent(new window.KeyboardEvent('keydown', { key: 'Escape', bubbles: true }));
  }

  return (
    <ShortcutsContext value={shortcuts}>
      <Primitive.Portal>
        <Primitive.Content
          data-slot="context-menu-content"
          collisionPadding={8}
          className={cn(MENU_PANEL, 'pop-from-trigger min-w-32', className)}
          onKeyDown={handleKeyDown}
          {...writeWherePressed(onCloseAutoFocus)}
          {...props}
          asChild
        >
          <MenuSurface>{children}</MenuSurface>
        </Primitive.Content>
      </Primitive.Portal>
    </ShortcutsContext>
  );
}

export function ContextMenuBaseItem({
  className,
  inset,
  variant = 'default',
  shortcut,
  onClick,
  children,
  ...props
}: ItemProps) {
  const shortcuts = useContext(ShortcutsContext);
  const latestClick = useLatest(onClick);
  // An item that is disabled or has no `onClick` gets no key: it is neither registered nor
  // announced by `aria-keyshortcuts`, though its hint still shows.
  const key = onClick && !props.disabled ? shortcut?.toLowerCase() : undefined;

  // Keys have to be unique within a menu, because a second item with the same key replaces the
  // first in the map. Going through `latestClick` lets `onClick` change on each render without
  // registering anew. Rows in a submenu reach the same map through context.
  useEffect(() => {
    if (!key) return;
    shortcuts?.set(key, () => latestClick.current?.());
    return () => void shortcuts?.delete(key);
  }, [shortcuts, key, latestClick]);

  return (
    <Primitive.Item
      data-slot="context-menu-item"
      data-variant={variant}
      aria-keyshortcuts={key}
      className={cn(MENU_ROW, inset && 'pl-8', variant === 'destructive' && DESTRUCTIVE_ROW, className)}
      onClick={() => onClick?.()}
      {...props}
    >
      {children}
      {shortcut && <ContextMenuShortcutHint aria-hidden>{shortcut}</ContextMenuShortcutHint>}
    </Primitive.Item>
  );
}

export function ContextMenuBaseSubTrigger({ className, inset, children, ...props }: SubTriggerProps) {
  return (
    <Primitive.SubTrigger
      data-slot="context-menu-sub-trigger"
      className={cn(MENU_ROW, inset && 'pl-8', className)}
      {...props}
    >
      {children}
      <ChevronRight className="ml-auto" />
    </Primitive.SubTrigger>
  );
}

export function ContextMenuSeparator({ className, ...props }: ComponentProps<typeof Primitive.Separator>) {
  return (
    <Primitive.Separator
      data-slot="context-menu-separator"
      className={cn(MENU_SEPARATOR, className)}
      {...props}
    />
  );
}

/**
 * Shows the key only. Items render it with `aria-hidden`, as `aria-keyshortcuts` already carries
 * the key for screen readers.
 */
export function ContextMenuShortcutHint({ className, ...props }: ComponentProps<'span'>) {
  return (
    <span
      data-slot="context-menu-shortcut"
      className={cn(
        'ml-auto min-w-4.5 rounded-sm border border-current/30 px-1 text-center text-2xs uppercase opacity-50',
        className,
      )}
      {...props}
    />
  );
}

/** `minWidth` is a class name. */
export function ContextMenuPanel({
  className,
  minWidth = 'min-w-40',
  ...props
}: PanelProps & { minWidth?: string }) {
  // These classes are merged after the defaults of `ContextMenuBase`, so `min-w-40` replaces its
  // `min-w-32`, and a width in `className` would replace both.
  return <ContextMenuBase className={cn(COMPACT_PANEL, minWidth, className)} {...props} />;
}

export function ContextMenuRow({ className, ...props }: ItemProps) {
  return <ContextMenuBaseItem className={cn(COMPACT_ROW, className)} {...props} />;
}

export function ContextMenuSubRow({ className, ...props }: SubTriggerProps) {
  return <ContextMenuBaseSubTrigger className={cn(COMPACT_ROW, className)} {...props} />;
}

/**
 * The negative `sideOffset` lets the submenu overlap its parent by 4 px. It provides no shortcut
 * map of its own.
 */
export function ContextMenuSubPanel({
  className,
  minWidth = 'min-w-36',
  sideOffset = -4,
  ...props
}: ComponentProps<typeof Primitive.SubContent> & { minWidth?: string }) {
  return (
    <Primitive.Portal>
      <Primitive.SubContent
        sideOffset={sideOffset}
        className={cn(MENU_PANEL, COMPACT_PANEL, minWidth, className)}
        {...props}
      />
    </Primitive.Portal>
  );
}
