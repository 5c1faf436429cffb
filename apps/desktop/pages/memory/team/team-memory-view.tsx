/*
 * Shows the team memories as a list beside the editor of the selected one, and carries out
 * creating, renaming, describing and deleting. It does not load the list itself: memories and
 * reload are props, and the changes made here become visible through that reload. Rows and editor
 * both take their actions from controlsOf, which finds the draft by workspace and slug.
 */
import type { TeamMemory, TeamMemoryInput } from '@ostral/core/account/team-memory';
import { Brain, Users } from 'lucide-react';
import { type ReactNode, useState } from 'react';
import { rpc } from '../../bridge-client/requests';
import { leaveScreen, navigate } from '../../routes/navigation';
import { storageKeys } from '../../storage/storage-keys';
import { useIsOffered } from '../../stores/data/data-hooks';
import { useActiveWorkspaceId } from '../../stores/workspace/workspace-state';
import { Button } from '../../ui/button';
import { ContextMenuRow } from '../../ui/context-menu';
import { EmptyMessage } from '../../ui/empty-state';
import { MemoryIcon } from '../../ui/icons/memory-icon';
import { ListPage } from '../../ui/list-page';
import { PageHeader } from '../../ui/page-header';
import { TwoStepDeleteItem } from '../../ui/two-step-delete-item';
import { CreateMemoryPopover, type NewMemory } from '../create-memory-popover';
import { MemoryFileList } from '../memory-file-list';
import { MemoryFileRow } from '../memory-file-row';
import { useMemoryChanges } from '../use-memory-changes';
import { createTeamMemory, teamDraft, updateTeamMemory } from './team-memories';
import { TeamMemoryEditor } from './team-memory-editor';

/**
 * The memory with this slug is the index: it has its own icon, is given to the list as the
 * priority item, and its row offers no rename.
 */
const TEAM_INDEX_SLUG = 'TEAM_MEMORY';

function select(teamMemory: string): void {
  navigate({ kind: 'memory', selection: { teamMemory } });
}

/**
 * Also shown when the route names a slug that is not in the list. Whether teams are offered
 * changes only the wording, since without them the memories stay on this computer.
 */
function TeamMemoryEmptyDetail({ hasMemories, onCreate }: { hasMemories: boolean; onCreate: () => void }) {
  const hasTeam = useIsOffered('teams');
  return (
    <>
      <PageHeader title="Team Memory" />
      {hasMemories ? (
        <EmptyMessage icon={<Users />} title="Select a team memory to view it" />
      ) : (
        <EmptyMessage
          icon={<Users />}
          title={hasTeam ? 'Share context with your team' : 'Keep what your team agreed on'}
          description={`Team memories load into every agent session ${hasTeam ? 'across your org' : 'on this computer, and are not sent to your team'}. Use them for things your team references constantly: brand voice, architecture overviews, code review standards, customer personas.`}
        >
          <Button variant="outline" size="sm" onClick={onCreate}>
            Create team memory
          </Button>
        </EmptyMessage>
      )}
    </>
  );
}

interface TeamMemoryViewProps {
  memories: TeamMemory[];
  /**
   * Awaited by create before it selects the new slug.
   */
  reload: () => Promise<void>;
  tabs: ReactNode;
  selectedSlug?: string;
}

export function TeamMemoryView({ memories, reload, tabs, selectedSlug }: TeamMemoryViewProps) {
  const workspaceId = useActiveWorkspaceId();
  const { change, rename, withNewName } = useMemoryChanges(reload);
  const [createOpen, setCreateOpen] = useState(false);
  // The map comes first for two reasons: sort works in place and would otherwise reorder the prop,
  // and the order should follow the names that withNewName gives. With localeCompare, 'api' comes
  // before 'Brand', which a plain comparison would reverse.
  const items = memories
    .map((memory) => withNewName({ ...memory, id: memory.slug }))
    .sort((a, b) => a.name.localeCompare(b.name));
  const selected = items.find(({ slug }) => slug === selectedSlug);

  // Uses the slug from the answer, since a name already in use gets a number. As with a personal
  // memory, typedOn is set before the editor can open, and the reload comes before the selection,
  // because selected is searched for in the list.
  async function create(memory: NewMemory, typedOn: () => string): Promise<void> {
    const slug = await createTeamMemory(memory);
    teamDraft(workspaceId, slug).typedOn = typedOn;
    await reload();
    select(slug);
  }

  // Builds the draft and the actions for one memory; a row uses only the rename and the delete,
  // the editor uses all of them.
  function controlsOf(slug: string) {
    const draft = teamDraft(workspaceId, slug);
    // Waits for the text to be saved first, because updateTeamMemory reads the stored memory and
    // writes it back whole. Renaming while a sentence was still unsaved would otherwise write the
    // old text again, and the save that follows could find a text it does not expect.
    const update = (changes: Partial<TeamMemoryInput>) =>
      draft.afterSaving(() => updateTeamMemory(slug, changes));
    // The draft is discarded along with the memory, so that no text stays behind waiting to be
    // saved to a slug that is gone.
    const remove = () => draft.discardWith(() => rpc('teamMemory.delete', { slug }));
    return {
      draft,
      onRename: (name: string) => rename(slug, name, update({ name })),
      onDescribe: (description: string | null) => void change('description', update({ description })),
      // If the delete fails, the then step is skipped and the screen stays. If it succeeds,
      // leaveScreen is told which memory's route to leave, so deleting one from its row does not
      // close another that is open.
      onDelete: () =>
        void change(
          'delete',
          remove().then(() =>
            leaveScreen({ kind: 'memory', selection: { teamMemory: slug } }, { kind: 'memory' }),
          ),
        ),
    };
  }

  // Gets the items after withNewName, so the name is the one that the sorting used.
  function renderRow({ slug, name, type }: TeamMemory) {
    const { onRename, onDelete } = controlsOf(slug);
    const isIndex = slug === TEAM_INDEX_SLUG;
    return (
      <MemoryFileRow
        name={name}
        icon={<MemoryIcon isIndex={isIndex} type={type} />}
        selected={slug === selectedSlug}
        onSelect={() => select(slug)}
        onRename={isIndex ? undefined : onRename}
        menuItems={
          <>
            <ContextMenuRow onClick={() => select(slug)}>
              <Brain />
              Open
            </ContextMenuRow>
            <TwoStepDeleteItem onDelete={onDelete} />
          </>
        }
      />
    );
  }

  // The editor is keyed by workspace and slug, so picking another memory mounts a new one instead
  // of reusing the old. A description still being typed is then committed as the old editor
  // unmounts, through the callback of the memory it was typed for.
  return (
    <ListPage
      list={
        <MemoryFileList
          items={items}
          priorityId={TEAM_INDEX_SLUG}
          orderKey={storageKeys.teamMemoryOrder}
          orderScope={workspaceId}
          searchPlaceholder="Search team memory..."
          emptyText="No team memories yet."
          tabs={tabs}
          renderRow={renderRow}
        />
      }
      create={
        <CreateMemoryPopover
          label="Create team memory"
          nameId="create-memory-name"
          namePlaceholder="e.g., Brand Voice Guide"
          descriptionPlaceholder="e.g., Tone and writing conventions for external comms"
          open={createOpen}
          onOpenChange={setCreateOpen}
          onCreate={create}
        />
      }
    >
      {selected ? (
        <TeamMemoryEditor
          key={`${workspaceId}:${selected.slug}`}
          memory={selected}
          {...controlsOf(selected.slug)}
        />
      ) : (
        <TeamMemoryEmptyDetail hasMemories={items.length > 0} onCreate={() => setCreateOpen(true)} />
      )}
    </ListPage>
  );
}
