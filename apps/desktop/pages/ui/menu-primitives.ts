import { type ComponentType, createContext, type MouseEvent, type ReactNode, useContext } from 'react';
import {
  ContextMenuRow,
  ContextMenuSeparator,
  ContextMenuSub,
  ContextMenuSubPanel,
  ContextMenuSubRow,
} from './context-menu';
import {
  DropdownItem,
  DropdownSeparator,
  DropdownSub,
  DropdownSubPanel,
  DropdownSubTrigger,
} from './dropdown-menu';

interface PieceProps {
  className?: string;
  children?: ReactNode;
}

/** The pieces of one kind of menu, so that the same items can fill a drop-down and a context menu. */
export interface MenuPrimitives {
  MenuItem: ComponentType<
    PieceProps & {
      onClick?: () => void;
      onClickCapture?: (event: MouseEvent) => void;
      onSelect?: (event: Event) => void;
      variant?: 'default' | 'destructive';
    }
  >;
  Separator: ComponentType;
  Sub: ComponentType<{ children?: ReactNode }>;
  SubTrigger: ComponentType<PieceProps>;
  SubContent: ComponentType<PieceProps>;
}

export const CONTEXT_MENU_PRIMITIVES: MenuPrimitives = {
  MenuItem: ContextMenuRow,
  Separator: ContextMenuSeparator,
  Sub: ContextMenuSub,
  SubTrigger: ContextMenuSubRow,
  SubContent: ContextMenuSubPanel,
};

/** A drop-down's pieces, unless a context menu provides its own. */
export const MenuPrimitivesContext = createContext<MenuPrimitives>({
  MenuItem: DropdownItem,
  Separator: DropdownSeparator,
  Sub: DropdownSub,
  SubTrigger: DropdownSubTrigger,
  SubContent: DropdownSubPanel,
});

export const useMenuPrimitives = () => useContext(MenuPrimitivesContext);
