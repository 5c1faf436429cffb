/*
 * Wraps a page so that files can be dropped on it, with an overlay shown while they hover. Each
 * drag event goes through one check, which both decides whether the drag concerns this zone and
 * claims it from the browser.
 */
import { Upload } from 'lucide-react';
import { type DragEvent, type ReactNode, useState } from 'react';
import { PageColumn } from '../ui/page-column';

export function WorkflowDropZone({
  onFiles,
  children,
}: {
  onFiles: (files: File[]) => void;
  children: ReactNode;
}) {
  const [dragging, setDragging] = useState(false);

  /** Drags over the edit popover bubble up from its portal, and are meant for its own input. */
  function accept(event: DragEvent): boolean {
    const isOurs =
      event.dataTransfer.types.includes('Files') &&
      event.target instanceof Node &&
      event.currentTarget.contains(event.target);
    // Browsers allow a drop only where dragover was prevented, and preventing the drop itself
    // keeps them from opening the file.
    if (isOurs) event.preventDefault();
    return isOurs;
  }

  return (
    <PageColumn
      className="relative"
      onDragEnter={(event) => setDragging(accept(event))}
      onDragOver={accept}
      onDragLeave={({ currentTarget, relatedTarget }) => {
        // The event also fires when the pointer crosses between children, where relatedTarget is
        // still inside. On leaving the window it is null, which clears the overlay.
        if (!(relatedTarget instanceof Node && currentTarget.contains(relatedTarget))) setDragging(false);
      }}
      onDrop={(event) => {
        // Runs before the check, so that a refused drop removes the overlay too.
        setDragging(false);
        if (accept(event)) onFiles([...event.dataTransfer.files]);
      }}
    >
      {children}
      {dragging && (
        <div className="pointer-events-none absolute inset-2 z-panel flex animate-fade-in flex-col items-center justify-center gap-2 rounded-xl border-2 border-foreground/30 border-dashed bg-background/90 font-medium text-base">
          <Upload className="size-6 text-muted-foreground" />
          Drop a workflow
        </div>
      )}
    </PageColumn>
  );
}
