/*
 * Shows a pinned memory file in the sidebar. A click on the row, or Open in its menu, goes to the
 * memory page with that file selected. The index file is told apart by its filename, which affects
 * only the icon.
 */
import { MEMORY_INDEX_FILE, type MemoryListEntry } from '@ostral/core/memory/memory-file';
import { Brain } from 'lucide-react';
import { navigate } from '../../routes/navigation';
import { MemoryIcon } from '../../ui/icons/memory-icon';
import { PinnedRow } from './pinned-row';

export function PinnedMemoryRow({ file, onUnpin }: { file: MemoryListEntry; onUnpin: () => void }) {
  const { filename, name, type, icon } = file;
  return (
    <PinnedRow
      icon={<MemoryIcon isIndex={filename === MEMORY_INDEX_FILE} type={type} icon={icon} />}
      name={name}
      actionLabel={
        <>
          <Brain />
          Open
        </>
      }
      onAction={() => navigate({ kind: 'memory', selection: { filename } })}
      onUnpin={onUnpin}
    />
  );
}
