/*
 * Shows one memory file: a header with its name, role and options menu, then the description if
 * there is one, then the body. The body works on the draft that belongs to the file's path, so its
 * text is read and saved through that draft and not through the file prop.
 */
import { MEMORY_INDEX_FILE, type MemoryListEntry } from '@ostral/core/memory/memory-file';
import type { ReactNode } from 'react';
import { ColorPill } from '../../ui/color-pill';
import { MemoryBody } from '../memory-body';
import { MemoryDetailHeader } from '../memory-detail-header';
import { MemoryDropdown } from '../memory-menu';
import { fileDraft } from './memory-files';

/**
 * The format is tested before the filename, so a jsonl file gets the read-only text whatever it is
 * called. Of the rest, the index file is described as part of each session and the others as read
 * on demand.
 */
function roleText({ format, filename }: MemoryListEntry): string {
  if (format === 'jsonl')
    return 'Read-only structured memory — visible here for inspection, but managed by Ostral.';
  return filename === MEMORY_INDEX_FILE
    ? 'Always in context — loaded every session to decide which other files to read.'
    : 'Read on demand — only loaded when its MEMORY.md entry suggests it’s relevant.';
}

export function MemoryFileDetail({ file, menuItems }: { file: MemoryListEntry; menuItems: ReactNode }) {
  const readOnly = !file.capabilities.canEdit;
  return (
    <>
      <MemoryDetailHeader actions={<MemoryDropdown>{menuItems}</MemoryDropdown>}>
        <div className="flex items-center gap-2">
          <h1 dir="auto" className="truncate font-semibold text-base">
            {file.name}
          </h1>
          {readOnly && <ColorPill>Read-only</ColorPill>}
        </div>
        <p className="truncate text-muted-foreground text-xs">{roleText(file)}</p>
      </MemoryDetailHeader>
      {/* The agent writes it above the text, and reads it there. What no longer holds has to be found in both. */}
      {file.description && (
        <p
          dir="auto"
          className="wrap-anywhere max-h-[25vh] shrink-0 select-text overflow-y-auto border-b px-6 py-2.5 text-muted-foreground text-sm"
        >
          {file.description}
        </p>
      )}
      <MemoryBody draft={fileDraft(file.path)} readOnly={readOnly} />
    </>
  );
}
