/*
 * Builds a navigation row on SidebarRow: icon, label, an optional waiting dot and count, and a
 * mark for the current page. In a low window it shrinks to an icon with its dot and count; the
 * label is then only visually hidden, so it still names the button for screen readers, and the
 * title shows it on hover.
 */
import { ChevronRight, type LucideIcon } from 'lucide-react';
import type { ComponentProps } from 'react';
import { cn } from '../ui/cn';
import { SidebarSelectionBar } from '../ui/sidebar-selection-bar';
import { WaitingDot } from '../ui/status-dot';
import { SidebarRow } from './sidebar-row';

interface SidebarNavItemProps extends ComponentProps<'button'> {
  icon: LucideIcon;
  label: string;
  /**
   * A count of 0 still gets a badge; only undefined leaves it out.
   */
  count?: number;
  isWaiting?: boolean;
  isSelected: boolean;
}

export function SidebarNavItem({
  icon: Icon,
  label,
  count,
  isWaiting,
  isSelected,
  ...button
}: SidebarNavItemProps) {
  // The caller's props are spread last, so handlers, ref and data-focused reach the button; a
  // className among them would replace the classes set here.
  return (
    <SidebarRow
      aria-current={isSelected ? 'page' : undefined}
      title={label}
      className={cn(
        'pr-2 low-window:justify-center low-window:gap-1 low-window:px-0',
        isSelected && 'bg-foreground/8 text-foreground hover:bg-foreground/8',
      )}
      {...button}
    >
      <SidebarSelectionBar isSelected={isSelected} className="low-window:hidden" />
      <Icon />
      <span className="flex-1 truncate low-window:sr-only">{label}</span>
      {isWaiting && <WaitingDot />}
      {count !== undefined && (
        <span className="min-w-5 rounded-full bg-foreground/5 px-1.5 text-center text-2xs text-foreground/80 tabular-nums leading-4.5 low-window:min-w-0 low-window:bg-transparent low-window:px-0">
          {count}
        </span>
      )}
      <ChevronRight className="size-3.5! opacity-60 low-window:hidden" />
    </SidebarRow>
  );
}
