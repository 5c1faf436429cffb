/*
 * Shows the personal memory files as a list beside the detail of the selected one, and carries out
 * creating, renaming, changing icons and deleting. The files live in the store shared with the
 * sidebar; loading fills that store and itself yields only a flag. Which file is open is held by
 * the route, so picking a row navigates and the filename comes back as a prop.
 */
import { MEMORY_INDEX_FILE, type MemoryListEntry } from '@ostral/core/memory/memory-file';
import { Brain } from 'lucide-react';
import { type ReactNode, useState } from 'react';
import { rpc } from '../../bridge-client/requests';
import { leaveScreen, navigate } from '../../routes/navigation';
import { useSidebarMemoryFiles } from '../../sidebar/pins/memory-files';
import { storageKeys } from '../../storage/storage-keys';
import { Button } from '../../ui/button';
import { EmptyMessage } from '../../ui/empty-state';
import { ErrorState } from '../../ui/error-state';
import { ListPage } from '../../ui/list-page';
import { PageHeader } from '../../ui/page-header';
import { Spinner } from '../../ui/spinner';
import { CreateMemoryPopover, type NewMemory } from '../create-memory-popover';
import { MemoryFileList } from '../memory-file-list';
import { MemoryFileRow } from '../memory-file-row';
import { useLoaded } from '../use-loaded';
import { useMemoryChanges } from '../use-memory-changes';
import { MemoryFileDetail } from './memory-file-detail';
import { MemoryFileIcon } from './memory-file-icon';
import { MemoryFileMenu } from './memory-file-menu';
import { createMemoryFile, fileDraft, listMemoryFiles } from './memory-files';

function select(filename: string): void {
  navigate({ kind: 'memory', selection: { filename } });
}

export function PersonalMemoryView({
  tabs,
  selectedFilename,
}: {
  tabs: ReactNode;
  selectedFilename?: string;
}) {
  const { data: loaded, error, reload } = useLoaded(listMemoryFiles);
  const current = useSidebarMemoryFiles(({ files }) => files);
  const { change, rename, withNewName } = useMemoryChanges(reload);
  const [createOpen, setCreateOpen] = useState(false);
  // Stays falsy until the first load has succeeded, even if the sidebar has already filled the
  // store; an empty array after that means there really are no files. The id is the filename,
  // which is also the key that rename is called with.
  const files = loaded && current.map((file) => withNewName({ ...file, id: file.filename }));
  const selected = files?.find(({ filename }) => filename === selectedFilename);

  // The filename is taken from the answer, since a name already in use gets a number. The steps
  // depend on their order: typedOn is on the draft before the detail can show it, and the list is
  // reloaded before the selection, because selected is looked up in files and would otherwise not
  // be found.
  async function create(memory: NewMemory, typedOn: () => string): Promise<void> {
    const { filename, draft } = await createMemoryFile(memory);
    draft.typedOn = typedOn;
    await reload();
    select(filename);
  }

  function renderMenu(file: MemoryListEntry) {
    // Goes through the draft of the file, so that unsaved text is discarded together with the
    // file. The route is left only after the delete has succeeded, and leaveScreen is given this
    // file's own route: deleting anna.md while terms.md is open leaves terms.md open.
    const remove = () => fileDraft(file.path).discardWith(() => rpc('memory.delete', { path: file.path }));
    return (
      <MemoryFileMenu
        file={file}
        onDelete={() =>
          void change(
            'delete',
            remove().then(() =>
              leaveScreen({ kind: 'memory', selection: { filename: file.filename } }, { kind: 'memory' }),
            ),
          )
        }
      />
    );
  }

  // A file that cannot be renamed gets no onRename at all. Where it can, the request is already
  // under way when rename receives it together with the new name.
  function renderRow(file: MemoryListEntry) {
    const { filename, path, capabilities } = file;
    return (
      <MemoryFileRow
        name={file.name}
        icon={
          <MemoryFileIcon
            file={file}
            onChange={(icon) => void change('icon', rpc('memory.setIcon', { path, icon }))}
          />
        }
        selected={filename === selectedFilename}
        menuItems={renderMenu(file)}
        onSelect={() => select(filename)}
        onRename={
          capabilities.canRename
            ? (name) => rename(filename, name, rpc('memory.setName', { path, name }))
            : undefined
        }
      />
    );
  }

  // Fills the detail area when no file is selected, or when the route names one that is not in the
  // list. The order of the tests tells the cases apart: no files with an error is a failed load,
  // no files without one is a load still running, and only then does the length separate a list to
  // pick from and an empty one. An error is therefore shown here only while there are no files.
  function renderEmptyDetail() {
    if (!files && error)
      return <ErrorState title="Could not load memory" description={error} onRetry={reload} />;
    if (!files) return <Spinner className="m-auto text-lg text-muted-foreground" />;
    if (files.length > 0)
      return (
        <EmptyMessage
          icon={<Brain />}
          title="Select a memory file to view it"
          description="The agent knows these in every workspace, but uses heartbeat notes only in their own. To keep something else within one, say so in a chat there."
        />
      );
    return (
      <EmptyMessage
        icon={<Brain />}
        title="No memory files yet"
        description="Run sessions and Ostral will automatically build memory about you."
      >
        <Button variant="outline" size="sm" onClick={() => setCreateOpen(true)}>
          Add Memory
        </Button>
      </EmptyMessage>
    );
  }

  return (
    <ListPage
      list={
        <MemoryFileList
          items={files}
          priorityId={MEMORY_INDEX_FILE}
          orderKey={storageKeys.memoryOrder}
          searchPlaceholder="Search memory..."
          emptyText="No memory files yet."
          tabs={tabs}
          renderRow={renderRow}
        />
      }
      create={
        files && (
          <CreateMemoryPopover
            label="Create new memory"
            nameId="create-personal-memory-name"
            namePlaceholder="e.g., Work Projects"
            open={createOpen}
            onOpenChange={setCreateOpen}
            onCreate={create}
          />
        )
      }
    >
      {selected ? (
        <MemoryFileDetail key={selected.path} file={selected} menuItems={renderMenu(selected)} />
      ) : (
        <>
          <PageHeader title="Memory" />
          {renderEmptyDetail()}
        </>
      )}
    </ListPage>
  );
}
