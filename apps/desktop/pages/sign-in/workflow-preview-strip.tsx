/*
 * Renders a fixed row of sample workflows, each with a preview picture, a name and the marks of
 * the apps it uses. The ids are looked up in the preview tiles, and the row is hidden from
 * assistive technology and ignores the pointer.
 */
import { type Brand, BrandMark } from '../onboarding/brand-mark';
import { previewTileFor } from '../onboarding/previews/preview-tiles';

/**
 * In pixels. With the default 12px gap, seven tiles take 7 × 236 + 6 × 12 = 1724, so in a narrower
 * window the centred row is cut at both ends.
 */
const TILE_WIDTH = 236;

/**
 * Each id must be known to previewTileFor, or its entry is left out of the row. An empty apps list
 * shows the name alone.
 */
const SHOWCASE: { id: string; name: string; apps: Brand[] }[] = [
  { id: 'card-pick', name: 'Repurpose content', apps: ['linkedin', 'instagram'] },
  { id: 'data-report', name: 'Financial health check', apps: ['stripe', 'google-sheets'] },
  { id: 'people-brief', name: 'Meeting prep', apps: ['google-calendar'] },
  { id: 'file-sort', name: 'Clean my computer', apps: [] },
  { id: 'calendar-mail', name: 'Morning briefing', apps: ['gmail', 'google-calendar'] },
  { id: 'task-checklist', name: 'Weekly review', apps: ['slack', 'google-drive'] },
  { id: 'contact-list', name: 'Build a lead list', apps: ['hubspot'] },
];

/** A decorative row that breaks out of the column to span the window. */
export function WorkflowPreviewStrip() {
  return (
    <div
      aria-hidden
      className="mask-x-from-90% pointer-events-none flex w-screen select-none justify-center gap-3 self-center overflow-hidden px-4"
    >
      {SHOWCASE.map(({ id, name, apps }) => {
        // The capital letter matters: JSX treats a lowercase name as an HTML tag, not as a
        // variable that holds a component.
        const Tile = previewTileFor(id);
        return (
          Tile && (
            <div
              key={id}
              className="shrink-0 overflow-hidden rounded-[6px] border bg-card"
              style={{ width: TILE_WIDTH }}
            >
              <Tile active={false} className="h-[120px] rounded-none" />
              <div className="flex items-center gap-1.5 border-t px-2.5 py-2">
                <span className="flex-1 truncate text-muted-foreground text-xs">{name}</span>
                {apps.map((brand) => (
                  <BrandMark key={brand} brand={brand} className="size-3.5" />
                ))}
              </div>
            </div>
          )
        );
      })}
    </div>
  );
}
