/*
 * Draws a titled section with a count, which a click on its heading folds or unfolds. The count is
 * passed separately, because the children may be groups and not single files.
 */
import type { WorkspaceFileItem } from '@ostral/core/files/workspace-file-item';
import { ChevronRight } from 'lucide-react';
import { type ReactNode, useState } from 'react';
import { cn } from '../ui/cn';

export interface FilesSectionProps {
  label: string;
  files: WorkspaceFileItem[];
  onNavigateToSession: (sessionId: string) => void;
}

export function FilesSection({
  label,
  count,
  children,
}: {
  label: string;
  count: number;
  children: ReactNode;
}) {
  // Sections start open. Folding one unmounts its children, so their own state is lost and they
  // start afresh when it is opened again.
  const [open, setOpen] = useState(true);
  return (
    <section aria-label={label}>
      <button
        type="button"
        aria-expanded={open}
        className="focus-ring mb-1 flex h-7 w-full select-none items-center gap-1.5 rounded-md px-2 font-medium"
        onClick={() => setOpen(!open)}
      >
        <ChevronRight
          className={cn('size-3.5 text-muted-foreground transition-transform', open && 'rotate-90')}
        />
        {label}
        <span className="font-normal text-muted-foreground tabular-nums">{count}</span>
      </button>
      {open && children}
    </section>
  );
}
