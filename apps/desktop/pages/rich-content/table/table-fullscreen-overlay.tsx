/*
 * Shows its children in a PreviewOverlay with a fixed table badge, inside a card that grows no
 * taller than the preview area.
 */
import { Table2 } from 'lucide-react';
import type { ComponentProps } from 'react';
import { PreviewOverlay } from '../preview/preview-overlay';
import { usePreviewAreaHeight } from '../preview/use-preview-area-height';

/** The table scrolls inside its card, so that its head stays in view. */
export function TableFullscreenOverlay({
  children,
  ...frame
}: Omit<ComponentProps<typeof PreviewOverlay>, 'typeBadge'>) {
  // A limit rather than a height, so a short table gets a short card. The card clips what
  // overflows, so the child has to scroll by itself.
  const maxHeight = usePreviewAreaHeight();
  return (
    <PreviewOverlay typeBadge={{ icon: Table2, label: 'Table', variant: 'gray' }} {...frame}>
      <div className="px-6">
        <div
          className="flex flex-col overflow-hidden rounded-xl bg-background shadow-minimal"
          style={{ maxHeight }}
        >
          {children}
        </div>
      </div>
    </PreviewOverlay>
  );
}
