/*
 * Draws the small mark that tells how a column is sorted: one triangle up or down, or a fainter
 * pair when it is not.
 */
import { cn } from '../../ui/cn';
import type { SortDirection } from './sort-rows';

const GLYPHS = {
  asc: { title: 'Sorted ascending', path: 'M6 3l4 5H2z' },
  desc: { title: 'Sorted descending', path: 'M6 9l4-5H2z' },
  none: { title: 'Not sorted', path: 'M6 1.5l3 3.5H3zM6 10.5L9 7H3z' },
};

export function SortIndicator({ dir }: { dir?: SortDirection }) {
  const { title, path } = GLYPHS[dir ?? 'none'];
  // Hidden from screen readers; the column header states the direction through `aria-sort`.
  return (
    <svg
      aria-hidden
      viewBox="0 0 12 12"
      className={cn('size-3 shrink-0 fill-foreground', dir ? 'opacity-60' : 'opacity-20')}
    >
      <title>{title}</title>
      <path d={path} />
    </svg>
  );
}
