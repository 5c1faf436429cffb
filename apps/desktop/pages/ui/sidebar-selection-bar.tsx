import { cn } from './cn';

/** The mark at the left edge of a selected row. The row must be positioned. */
export function SidebarSelectionBar({ isSelected, className }: { isSelected: boolean; className?: string }) {
  return (
    <span
      className={cn(
        'absolute inset-y-2 left-0 rounded-full bg-accent transition-[width] duration-150',
        isSelected ? 'w-0.5' : 'w-0',
        className,
      )}
    />
  );
}
