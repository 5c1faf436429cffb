/*
 * Lets the user step through the items of a preview block or pick one from a menu. The caller owns
 * the index: the arrows and the menu only report the wanted one through `onSelect`, and the
 * display changes when the caller passes it back in.
 */
import { ChevronLeft, ChevronRight } from 'lucide-react';
import { cn } from '../../ui/cn';
import {
  DropdownMenu,
  DropdownPanel,
  DropdownRadioGroup,
  DropdownRadioItem,
  DropdownTrigger,
} from '../../ui/dropdown-menu';
import { IconButton } from '../../ui/icon-button';
import type { PreviewItem } from './preview-block-spec';

interface PreviewItemPagerProps {
  items: PreviewItem[];
  activeIndex: number;
  onSelect: (index: number) => void;
  size?: 'sm' | 'md';
}

const LABEL_SIZES = { sm: 'h-5.5 w-28 text-xs', md: 'h-7 w-36 text-sm' };

export function PreviewItemPager({ items, activeIndex, onSelect, size = 'sm' }: PreviewItemPagerProps) {
  // A lone item needs no paging. Below this line there are at least two, so index 0 disables only
  // the left arrow and the last index only the right one.
  if (items.length <= 1) return null;
  // Radio values are strings, so each index goes in as text and comes back through `Number`. Using
  // the index keeps apart two items with the same label or file. An item with no label or an empty
  // one goes by its position: index 2 of five is `Item 3` in the menu and `3 / 5` on the trigger.
  const choices = items.map(({ label }, index) => ({
    value: String(index),
    label: label || `Item ${index + 1}`,
  }));
  return (
    <div className="flex shrink-0 items-center gap-0.5">
      <IconButton
        data-stepper
        label="Previous item"
        size={size}
        disabled={activeIndex <= 0}
        onClick={() => onSelect(activeIndex - 1)}
      >
        <ChevronLeft />
      </IconButton>
      <DropdownMenu>
        <DropdownTrigger
          title="Select item"
          className={cn(
            'focus-ring titlebar-no-drag truncate rounded-md px-2 font-medium text-foreground/80 tabular-nums hover:bg-foreground/6',
            LABEL_SIZES[size],
          )}
        >
          {items[activeIndex]?.label || `${activeIndex + 1} / ${items.length}`}
        </DropdownTrigger>
        <DropdownPanel align="center" className="max-h-64 overflow-y-auto">
          <DropdownRadioGroup value={String(activeIndex)} onValueChange={(value) => onSelect(Number(value))}>
            {choices.map(({ value, label }) => (
              <DropdownRadioItem key={value} value={value}>
                {label}
              </DropdownRadioItem>
            ))}
          </DropdownRadioGroup>
        </DropdownPanel>
      </DropdownMenu>
      <IconButton
        data-stepper
        label="Next item"
        size={size}
        disabled={activeIndex >= items.length - 1}
        onClick={() => onSelect(activeIndex + 1)}
      >
        <ChevronRight />
      </IconButton>
    </div>
  );
}
