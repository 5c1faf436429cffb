/*
 * Styles the Radix dropdown menu for the app in two layers. The `Plain` panel and item hold the
 * shared behaviour and the full-size look; the panel and item without that prefix wrap them and
 * add compact classes. Checkbox, radio and submenu rows exist only in the compact form and build
 * directly on Radix. Open state, selection and keyboard movement stay with Radix, so a panel has
 * to be rendered inside `DropdownMenu` and a submenu inside `DropdownSub`.
 */
import { Check, ChevronRight } from 'lucide-react';
import { DropdownMenu as Primitive } from 'radix-ui';
import type { ComponentProps } from 'react';
import { cn } from './cn';
import {
  COMPACT_PANEL,
  COMPACT_ROW,
  DESTRUCTIVE_ROW,
  MENU_HEADING,
  MENU_PANEL,
  MENU_ROW,
  MENU_SEPARATOR,
  type MenuRowOptions,
} from './menu-style';
import { MenuSurface } from './menu-surface';
import { writeWherePressed } from './write-where-pressed';

type PanelProps = ComponentProps<typeof Primitive.Content>;
type ItemProps = ComponentProps<typeof Primitive.Item> & MenuRowOptions;

export const DropdownMenu = Primitive.Root;
export const DropdownSub = Primitive.Sub;
export const DropdownRadioGroup = Primitive.RadioGroup;

/**
 * `select-none` keeps repeated presses on the trigger from selecting its text.
 */
export function DropdownTrigger({ className, ...props }: ComponentProps<typeof Primitive.Trigger>) {
  return (
    <Primitive.Trigger
      data-slot="dropdown-menu-trigger"
      className={cn('select-none', className)}
      {...props}
    />
  );
}

export function PlainDropdownPanel({
  className,
  sideOffset = 4,
  onCloseAutoFocus,
  children,
  ...props
}: PanelProps) {
  // `onCloseAutoFocus` goes through `writeWherePressed`, whose result is spread as props, instead
  // of straight to Radix. `asChild` comes after the caller's props, so `MenuSurface` is always the
  // element that Radix turns into the menu.
  return (
    <Primitive.Portal>
      <Primitive.Content
        data-slot="dropdown-menu-content"
        sideOffset={sideOffset}
        collisionPadding={8}
        className={cn(MENU_PANEL, 'pop-from-trigger min-w-32', className)}
        {...writeWherePressed(onCloseAutoFocus)}
        {...props}
        asChild
      >
        <MenuSurface>{children}</MenuSurface>
      </Primitive.Content>
    </Primitive.Portal>
  );
}

/**
 * Class order decides here: `inset` and the destructive look come after the row's defaults, and
 * `className` comes after those. Event props such as `onSelect` reach Radix unchanged.
 */
export function PlainDropdownItem({ className, inset, variant = 'default', ...props }: ItemProps) {
  return (
    <Primitive.Item
      data-slot="dropdown-menu-item"
      data-variant={variant}
      className={cn(MENU_ROW, inset && 'pl-8', variant === 'destructive' && DESTRUCTIVE_ROW, className)}
      {...props}
    />
  );
}

/** `minWidth` is a class name. */
export function DropdownPanel({
  className,
  minWidth = 'min-w-40',
  ...props
}: PanelProps & { minWidth?: string }) {
  // `cn` runs again in the plain panel, where `minWidth` comes after `min-w-32`: by default
  // `min-w-40` is the one that remains.
  return <PlainDropdownPanel className={cn(COMPACT_PANEL, minWidth, className)} {...props} />;
}

export function DropdownItem({ className, ...props }: ItemProps) {
  return <PlainDropdownItem className={cn(COMPACT_ROW, className)} {...props} />;
}

/**
 * `ItemIndicator` takes its state from the row around it and renders nothing while that row is
 * unchecked, so it works for checkbox and radio rows alike.
 */
function CheckMark() {
  return (
    <Primitive.ItemIndicator className="absolute right-2">
      <Check />
    </Primitive.ItemIndicator>
  );
}

/**
 * `pr-8` reserves room at the right for the absolutely placed check mark, so that a long label
 * does not run beneath it. The room is kept while unchecked too, and the label does not shift.
 */
export function DropdownCheckboxItem({
  className,
  children,
  ...props
}: ComponentProps<typeof Primitive.CheckboxItem>) {
  return (
    <Primitive.CheckboxItem className={cn(MENU_ROW, COMPACT_ROW, 'pr-8', className)} {...props}>
      {children}
      <CheckMark />
    </Primitive.CheckboxItem>
  );
}

/**
 * Checked when its `value` equals that of the surrounding `DropdownRadioGroup`; the row holds no
 * state itself.
 */
export function DropdownRadioItem({
  className,
  children,
  ...props
}: ComponentProps<typeof Primitive.RadioItem>) {
  return (
    <Primitive.RadioItem className={cn(MENU_ROW, COMPACT_ROW, 'pr-8', className)} {...props}>
      {children}
      <CheckMark />
    </Primitive.RadioItem>
  );
}

export function DropdownLabel({ className, ...props }: ComponentProps<typeof Primitive.Label>) {
  return <Primitive.Label className={cn(MENU_HEADING, className)} {...props} />;
}

export function DropdownSeparator({ className, ...props }: ComponentProps<typeof Primitive.Separator>) {
  return <Primitive.Separator className={cn(MENU_SEPARATOR, className)} {...props} />;
}

/**
 * `ml-auto` pushes the arrow to the right edge whatever the length of the label.
 */
export function DropdownSubTrigger({
  className,
  children,
  ...props
}: ComponentProps<typeof Primitive.SubTrigger>) {
  return (
    <Primitive.SubTrigger className={cn(MENU_ROW, COMPACT_ROW, className)} {...props}>
      {children}
      <ChevronRight className="ml-auto" />
    </Primitive.SubTrigger>
  );
}

/**
 * Opens 4 px over its parent because of the negative `sideOffset`, and keeps 16 px from the
 * window's edge where the main panel keeps 8.
 */
export function DropdownSubPanel({
  className,
  minWidth = 'min-w-36',
  sideOffset = -4,
  ...props
}: ComponentProps<typeof Primitive.SubContent> & { minWidth?: string }) {
  return (
    <Primitive.Portal>
      <Primitive.SubContent
        sideOffset={sideOffset}
        collisionPadding={16}
        className={cn(MENU_PANEL, COMPACT_PANEL, minWidth, className)}
        {...props}
      />
    </Primitive.Portal>
  );
}
