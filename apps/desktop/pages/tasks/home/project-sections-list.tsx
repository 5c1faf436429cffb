/*
 * Lists the active project sections on a board, with the archived ones in a collapsed group below.
 * Each active section gets a field for adding tasks and, if it has a project, buttons to move it.
 * Moves rewrite the shared section order; the draft and the rename target come from the parent and
 * each reach a single section.
 */
import { arrayMove } from '@dnd-kit/sortable';
import { Archive, ArrowDown, ArrowUp, FolderPlus } from 'lucide-react';
import { useState } from 'react';
import { Button } from '../../ui/button';
import { Collapsible } from '../../ui/collapse-transition';
import { EmptyMessage } from '../../ui/empty-state';
import { IconButton } from '../../ui/icon-button';
import { projectsClient } from '../actions/projects-client';
import { taskActions } from '../actions/task-actions';
import { AddTaskForm, type ReviewItemTodoDraft } from '../lists/add-task-form';
import { DisclosureButton } from '../lists/disclosure-button';
import { TaskList } from '../lists/task-list';
import { TaskSectionsBoard } from '../lists/task-sections-board';
import type { TaskSection } from '../model/project-sections';
import { useSectionOrder } from '../model/task-order';
import { useProjectSections } from '../model/use-project-sections';
import { ProjectSection } from './project-section';

function SectionMoveButtons({
  section: { id, label },
  movableIds,
}: {
  section: TaskSection;
  movableIds: string[];
}) {
  const [, updateOrder] = useSectionOrder();
  // This is -1 for the section without a project, where "down" would wrongly point at the first
  // id. ProjectSection leaves the buttons out there.
  const index = movableIds.indexOf(id);
  // With fewer than two projects there is nowhere to move to. The return has to follow the hook
  // above.
  if (movableIds.length < 2) return null;
  return (['up', 'down'] as const).map((direction) => {
    // At either end the target falls outside the list, finds no id and disables the button. With
    // a, b, c and index 0, "up" aims at -1 and is disabled, while "down" aims at 1 and gives b, a,
    // c.
    const target = direction === 'up' ? index - 1 : index + 1;
    return (
      <IconButton
        key={direction}
        size="sm"
        label={`Move ${label} ${direction}`}
        tooltip={`Move ${direction}`}
        disabled={!movableIds[target]}
        onClick={() => updateOrder(() => arrayMove(movableIds, index, target))}
      >
        {direction === 'up' ? <ArrowUp /> : <ArrowDown />}
      </IconButton>
    );
  });
}

/**
 * Archived sections are kept off the board and get neither a field for new tasks nor move buttons.
 */
function ArchivedProjectsGroup({ sections }: { sections: readonly TaskSection[] }) {
  const [expanded, setExpanded] = useState(false);
  return (
    <div>
      <DisclosureButton
        icon={Archive}
        label="Archived projects"
        count={sections.length}
        expanded={expanded}
        onToggle={() => setExpanded(!expanded)}
      />
      <Collapsible open={expanded}>
        {sections.map((section) => (
          <ProjectSection key={section.id} section={section}>
            {section.items.length === 0 && <p className="py-1.5 text-muted-foreground">No tasks</p>}
            <TaskList tasks={section.items} showProjectMenu={false} />
          </ProjectSection>
        ))}
      </Collapsible>
    </div>
  );
}

function CreateFirstProjectState() {
  return (
    <EmptyMessage
      className="-ml-9 py-16"
      icon={<FolderPlus />}
      title="Create a project first"
      description="Start with a tasks project, then add work as it comes in."
    >
      <Button size="sm" onClick={projectsClient.createOrRestoreDefault}>
        Create tasks project
      </Button>
    </EmptyMessage>
  );
}

interface ProjectSectionsListProps {
  /** For the first section's field, which is that of the tasks without a project when there are any. */
  draft?: ReviewItemTodoDraft;
  /** The project whose section opens in rename mode when it appears. */
  renameTargetId?: string;
  /**
   * The parent should clear the target here; otherwise a section that mounts again would reopen
   * its name for editing.
   */
  onRenameTargetConsumed: () => void;
}

export function ProjectSectionsList({
  draft,
  renameTargetId,
  onRenameTargetConsumed,
}: ProjectSectionsListProps) {
  const { active, archived } = useProjectSections();
  // The tasks without a project have a section but no place in the movable order.
  const movableIds = active.filter(({ project }) => project).map(({ id }) => id);

  return (
    <div>
      {active.length === 0 && <CreateFirstProjectState />}
      <TaskSectionsBoard
        sections={active}
        renderSection={(section, list) => {
          const projectId = section.project?.id;
          // The check for undefined matters: with no rename target set, the section without a
          // project would otherwise match it.
          const isRenameTarget = projectId !== undefined && projectId === renameTargetId;
          // The draft goes to the first section by object identity, so the board has to hand back
          // the same section objects it was given. A task added where there is no project is saved
          // with a null projectId.
          return (
            <ProjectSection
              section={section}
              moveButtons={<SectionMoveButtons section={section} movableIds={movableIds} />}
              autoEditOnMount={isRenameTarget}
              onAutoEditConsumed={onRenameTargetConsumed}
              persistentChild={
                <AddTaskForm
                  ariaLabel={`Add a task to ${section.label}`}
                  listId={section.id}
                  draft={section === active[0] ? draft : undefined}
                  onAdd={(text, notes) => taskActions.add(text, { projectId: projectId ?? null }, notes)}
                />
              }
            >
              {list}
            </ProjectSection>
          );
        }}
      />
      {archived.length > 0 && <ArchivedProjectsGroup sections={archived} />}
    </div>
  );
}
