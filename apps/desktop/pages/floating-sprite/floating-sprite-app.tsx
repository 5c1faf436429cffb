/*
 * Draws the whole page from the sprite store. The button stays mounted, while the panel exists
 * only until it is closed, so whatever the panel keeps outside the store starts anew at each
 * opening. The layout's variant places both.
 */
import { useRef } from 'react';
import { QuickPanel } from './quick-panel';
import { SpriteButton } from './sprite-button';
import { useSpriteStore } from './sprite-store';
import { useHitAreaReports } from './use-hit-area-reports';

const PANEL_BEFORE_FIRST_LAYOUT = { x: 0, y: 0, width: 320, height: 360, variant: 'sidebar-right' } as const;

export function FloatingSpriteApp() {
  const panel = useSpriteStore((state) => state.panel);
  const panelRect = useSpriteStore((state) => state.layout?.panelRect ?? PANEL_BEFORE_FIRST_LAYOUT);
  const rootRef = useRef<HTMLElement>(null);
  useHitAreaReports(rootRef);

  return (
    <main ref={rootRef} className="relative size-full select-none overflow-hidden">
      <SpriteButton variant={panelRect.variant} isPanelOpen={panel !== 'closed'} />
      {panel !== 'closed' && <QuickPanel rect={panelRect} shouldFetch={panel === 'opened'} />}
    </main>
  );
}
