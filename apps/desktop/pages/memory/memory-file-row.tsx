/*
 * Draws one memory as a row that is selected by a click, renamed in place and given a context
 * menu. While a rename is under way, a text input replaces the button with the name; the rename
 * hook supplies the props of both and reports the new name to `onRename`. The button's `after`
 * layer spans the whole row, so a click on the icon selects too.
 */
import type { ReactNode } from 'react';
import { cn } from '../ui/cn';
import { ContextMenu, ContextMenuPanel, ContextMenuTrigger } from '../ui/context-menu';
import { noDrag } from '../ui/drag-sensors';
import { CONTEXT_MENU_PRIMITIVES, MenuPrimitivesContext } from '../ui/menu-primitives';
import { TextInput } from '../ui/text-input';
import { useInlineRename } from '../ui/use-inline-rename';

interface MemoryFileRowProps {
  name: string;
  icon: ReactNode;
  selected: boolean;
  menuItems: ReactNode;
  onSelect: () => void;
  /** Absent where the name is fixed. */
  onRename?: (name: string) => unknown;
}

export function MemoryFileRow({ name, icon, selected, menuItems, onSelect, onRename }: MemoryFileRowProps) {
  // The hook runs even for a fixed name, since hooks cannot be conditional. Such a row never
  // enters editing, because F2 and the trigger props both depend on `onRename`.
  const rename = useInlineRename({ value: name, onCommit: (newName) => onRename?.(newName) });
  return (
    <ContextMenu>
      <ContextMenuTrigger asChild>
        <div
          className={cn(
            'relative flex h-8 items-center gap-1.5 rounded-md px-1.5 transition-colors',
            selected ? 'bg-foreground/8' : 'text-muted-foreground hover:bg-foreground/5',
          )}
        >
          <span className="flex size-6 shrink-0 items-center justify-center [&_svg]:size-3.5">{icon}</span>
          {rename.editing ? (
            <TextInput aria-label="Rename memory" className="h-6 px-1.5" {...noDrag} {...rename.inputProps} />
          ) : (
            <button
              type="button"
              aria-current={selected}
              className="min-w-0 flex-1 truncate text-left outline-none after:absolute after:inset-0 after:rounded-md after:ring-ring after:ring-inset focus-visible:after:ring-1"
              onClick={onSelect}
              onKeyDown={(event) => event.key === 'F2' && onRename && rename.startEdit()}
              {...(onRename && rename.triggerProps)}
            >
              {name}
            </button>
          )}
        </div>
      </ContextMenuTrigger>
      <ContextMenuPanel>
        <MenuPrimitivesContext value={CONTEXT_MENU_PRIMITIVES}>{menuItems}</MenuPrimitivesContext>
      </ContextMenuPanel>
    </ContextMenu>
  );
}
