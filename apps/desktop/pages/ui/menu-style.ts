/** The look shared by dropdown menus, context menus, selects and the command menu. */

export const MENU_PANEL =
  'popover-styled pop z-dropdown max-h-(--radix-popper-available-height) overflow-y-auto overflow-x-hidden p-1';

export const COMPACT_PANEL = 'w-fit whitespace-nowrap';

export const MENU_ROW =
  "relative flex cursor-default select-none items-center gap-2 rounded-[5px] px-2 py-1.5 text-base outline-none data-disabled:pointer-events-none data-highlighted:bg-foreground/6 data-[state=open]:bg-foreground/6 data-disabled:opacity-50 [&>svg:not([class*='text-'])]:text-muted-foreground [&_svg:not([class*='size-'])]:size-4 [&_svg]:shrink-0";

export const COMPACT_ROW = "py-1 text-sm [&_svg:not([class*='size-'])]:size-3.5";

export const DESTRUCTIVE_ROW =
  "text-destructive-text data-highlighted:bg-destructive/10 [&>svg:not([class*='text-'])]:text-current";

export const MENU_SEPARATOR = '-mx-1 my-1 h-[0.5px] bg-foreground/15';

export const MENU_HEADING = 'select-none px-2 pt-1.5 pb-1 font-medium text-2xs text-muted-foreground';

export interface MenuRowOptions {
  variant?: 'default' | 'destructive';
  /** Indents the text to line up with rows that have an icon. */
  inset?: boolean;
}
