/*
 * Dresses the Radix select in the look of the app's fields and menus. The root holds the value and
 * the open state and shares them with the trigger, the list and the items through Radix's own
 * context, so these parts work only inside `Select`. The list is rendered through a portal,
 * outside the trigger's place in the page. Picking an item there changes the value that
 * `SelectValue` shows in the trigger.
 */
import { Check, ChevronDown, ChevronUp } from 'lucide-react';
import { Select as Primitive } from 'radix-ui';
import type { ComponentProps } from 'react';
import { cn } from './cn';
import { FIELD_STYLE } from './field-style';
import { COMPACT_ROW, MENU_ROW } from './menu-style';
import { MenuSurface, writeOn } from './menu-surface';
import { writeWherePressed } from './write-where-pressed';

const SCROLL_BUTTON = 'flex h-5 items-center justify-center text-muted-foreground';

export const Select = Primitive.Root;
export const SelectValue = Primitive.Value;

/**
 * Props are spread after the key handler, so a caller that passes its own `onKeyDown` replaces the
 * guard below.
 */
export function SelectTrigger({ className, children, ...props }: ComponentProps<typeof Primitive.Trigger>) {
  return (
    <Primitive.Trigger
      data-slot="select-trigger"
      className={cn(
        FIELD_STYLE,
        'flex h-9 items-center justify-between gap-2 pr-2.5 text-left data-placeholder:text-muted-foreground data-[state=open]:ring-1 data-[state=open]:ring-foreground/30 [&>span]:truncate',
        className,
      )}
      // A choice is made in the open list. A letter that was meant for a text would otherwise change a mail's sender unseen.
      onKeyDown={(event) => {
        // Shortcuts such as Ctrl+C keep their effect. Shift does not count, since Shift+A is still
        // a typed letter.
        const hasModifier = event.ctrlKey || event.metaKey || event.altKey;
        // Radix skips its own key handler once the default is prevented, and with it the search
        // that picks an item by typing. The pattern matches exactly one character that is no
        // space: "a" is stopped, while " ", "Enter" and "ArrowDown" pass and still open the list.
        if (/^\S$/u.test(event.key) && !hasModifier) event.preventDefault();
      }}
      {...props}
    >
      {children}
      <ChevronDown className="size-3.5 shrink-0 text-muted-foreground" />
    </Primitive.Trigger>
  );
}

/**
 * `asChild` stands after the caller's props, so `MenuSurface` is the content element whatever they
 * hold. The list grows to 24rem or to the room that Radix measures, whichever is less. In the
 * `popper` position it is also at least as wide as the trigger.
 */
export function SelectContent({
  className,
  children,
  position = 'popper',
  ...props
}: ComponentProps<typeof Primitive.Content>) {
  return (
    <Primitive.Portal>
      <Primitive.Content
        data-slot="select-content"
        position={position}
        sideOffset={4}
        className={cn(
          'popover-styled pop z-dropdown max-h-[min(24rem,var(--radix-select-content-available-height,24rem))] min-w-32 overflow-hidden',
          className,
        )}
        {...writeWherePressed(writeOn)}
        {...props}
        asChild
      >
        <MenuSurface>
          <Primitive.ScrollUpButton data-slot="select-scroll-up-button" className={SCROLL_BUTTON}>
            <ChevronUp className="size-3.5" />
          </Primitive.ScrollUpButton>
          <Primitive.Viewport
            className={cn('p-1', position === 'popper' && 'min-w-(--radix-select-trigger-width)')}
          >
            {children}
          </Primitive.Viewport>
          <Primitive.ScrollDownButton data-slot="select-scroll-down-button" className={SCROLL_BUTTON}>
            <ChevronDown className="size-3.5" />
          </Primitive.ScrollDownButton>
        </MenuSurface>
      </Primitive.Content>
    </Primitive.Portal>
  );
}

/**
 * The right padding keeps room for the check mark, which is placed absolutely. Only what is inside
 * `ItemText` appears in the trigger after a choice, so the mark stays out of it.
 */
export function SelectItem({ className, children, ...props }: ComponentProps<typeof Primitive.Item>) {
  return (
    <Primitive.Item
      data-slot="select-item"
      className={cn(MENU_ROW, COMPACT_ROW, 'pr-8', className)}
      {...props}
    >
      <Primitive.ItemText>{children}</Primitive.ItemText>
      <Primitive.ItemIndicator className="absolute right-2">
        <Check />
      </Primitive.ItemIndicator>
    </Primitive.Item>
  );
}
