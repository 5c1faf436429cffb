import { MEMORY_INDEX_FILE, type MemoryListEntry } from '@ostral/core/memory/memory-file';
import { BookOpen, Brain, Briefcase, FileText, MessageSquare, User } from 'lucide-react';
import { navigate } from '../../routes/navigation';
import { PinnedRow } from './pinned-row';

const TYPE_ICONS = new Map([
  ['user', <User key="user" />],
  ['feedback', <MessageSquare key="feedback" />],
  ['project', <Briefcase key="project" />],
  ['reference', <BookOpen key="reference" />],
]);

export function PinnedMemoryRow({ file, onUnpin }: { file: MemoryListEntry; onUnpin: () => void }) {
  const { filename, name, type = '' } = file;
  return (
    <PinnedRow
      icon={filename === MEMORY_INDEX_FILE ? <Brain /> : (TYPE_ICONS.get(type) ?? <FileText />)}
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
