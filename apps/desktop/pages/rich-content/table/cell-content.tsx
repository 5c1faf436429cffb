/*
 * Shows a cell's formatted text in the colour of its tone. A pill's background is a tint of that
 * same colour, so it needs no tones of its own.
 */
import type { CellDisplay, CellTone } from '@ostral/core/tables/cell-format';
import { cn } from '../../ui/cn';

const TEXT_TONES: Record<CellTone, string> = {
  plain: '',
  muted: 'text-muted-foreground',
  success: 'text-success-text',
  destructive: 'text-destructive-text',
};

export function CellContent({ text, tone, pill }: CellDisplay) {
  return (
    <span
      dir="auto"
      className={cn(TEXT_TONES[tone], pill && 'rounded-md bg-current/10 px-1.5 py-0.5 font-medium text-xs')}
    >
      {text}
    </span>
  );
}
