/*
 * Lays out Home's list: a greeting, a button for a new project, and a switch between all tasks by
 * project and tasks by time. The chosen filter is held in state and also stored, so the next mount
 * starts with it. A new project is first put at the top of the section order, then marked as the
 * rename target; the list opens its name for editing and reports back so that the mark can be
 * cleared.
 */
import { CalendarDays, List, Plus } from 'lucide-react';
import { useState } from 'react';
import { ReviewQueueSection } from '../../action-cards/review-queue/review-queue-section';
import { storageKeys } from '../../storage/storage-keys';
import { writeStoredValue } from '../../storage/stored-value';
import { useProfile } from '../../stores/data/data-hooks';
import { useDataStore } from '../../stores/data/data-state';
import { Button } from '../../ui/button';
import { cn } from '../../ui/cn';
import { IconButton } from '../../ui/icon-button';
import { WithTooltip } from '../../ui/tooltip';
import { useNow } from '../../ui/use-now';
import { projectsClient } from '../actions/projects-client';
import type { ReviewItemTodoDraft } from '../lists/add-task-form';
import { SuggestedTasksSection } from '../lists/suggested-tasks';
import { sectionIdOf } from '../model/project-sections';
import { useSectionOrder } from '../model/task-order';
import { readTaskStateFilter, type TaskStateFilter } from './home-view';
import { ProjectSectionsList } from './project-sections-list';
import { TodoBuckets } from './todo-buckets';

/**
 * The values stay literal types through "as const", which lets the switch pass them on as a
 * TaskStateFilter.
 */
const FILTERS = [
  { value: 'all', label: 'Show all tasks', Icon: List },
  { value: 'time', label: 'Show tasks by time', Icon: CalendarDays },
] as const;

/**
 * Uses the local hour: 11:59 is still morning, 12:00 to 16:59 is afternoon, and 17:00 onwards is
 * evening. Midnight starts the morning again.
 */
function greetingForTime(now: number): string {
  const hour = new Date(now).getHours();
  if (hour < 12) return 'Good morning';
  return hour < 17 ? 'Good afternoon' : 'Good evening';
}

function Greeting() {
  // Trimming comes first because a leading space would make the first piece empty. A blank name,
  // or a profile not yet loaded, gives the greeting without a name.
  const firstName = useProfile().data?.user.name?.trim().split(/\s+/)[0];
  const greeting = greetingForTime(useNow());
  return (
    <h1 className="min-w-0 flex-1 truncate font-semibold text-xl tracking-tight lg:text-2xl">
      {firstName ? `${greeting}, ${firstName}` : greeting}
    </h1>
  );
}

function TaskStateFilterSwitch({
  filter,
  onChange,
}: {
  filter: TaskStateFilter;
  onChange: (chosen: TaskStateFilter) => void;
}) {
  return (
    <fieldset aria-label="Focus task view" className="flex gap-0.5 rounded-lg bg-muted p-0.5">
      {FILTERS.map(({ value, label, Icon }) => (
        <IconButton
          key={value}
          size="sm"
          label={label}
          aria-pressed={filter === value}
          className="w-7 aria-pressed:bg-card aria-pressed:shadow-minimal"
          onClick={() => onChange(value)}
        >
          <Icon />
        </IconButton>
      ))}
    </fieldset>
  );
}

/**
 * A component of its own, so the subscription to the tasks lives here and a change to them doesn't
 * by itself render the whole view.
 */
function ReviewQueue({ workspaceId }: { workspaceId: string }) {
  return <ReviewQueueSection workspaceId={workspaceId} tasks={useDataStore((state) => state.tasks)} />;
}

export function HomeListView({ workspaceId, draft }: { workspaceId: string; draft?: ReviewItemTodoDraft }) {
  // The stored filter is read once, at mount. A value written to storage while the view is mounted
  // has no effect on it until the next mount.
  const [filter, setFilter] = useState(readTaskStateFilter);
  const [renameTargetId, setRenameTargetId] = useState<string>();
  const [, updateSectionOrder] = useSectionOrder();

  function chooseFilter(chosen: TaskStateFilter): void {
    setFilter(chosen);
    writeStoredValue(storageKeys.homeTaskStateFilter, chosen);
  }

  // Without a project nothing else is touched. The order takes section ids while the rename target
  // takes the project's own id, so the two must not be swapped.
  async function createProjectAtTop(): Promise<void> {
    const project = await projectsClient.createUntitled();
    if (!project) return;
    updateSectionOrder((order) => [sectionIdOf(project.id), ...order]);
    setRenameTargetId(project.id);
  }

  // In the by-time view the project button is made invisible, not removed, so the header keeps its
  // layout.
  return (
    <>
      <div className="-ml-7 flex items-center gap-2">
        <Greeting />
        <WithTooltip content="Create a project at the top of the list">
          <Button
            variant="ghost"
            size="xs"
            className={cn('text-muted-foreground', filter !== 'all' && 'invisible')}
            onClick={createProjectAtTop}
          >
            <Plus />
            New project
          </Button>
        </WithTooltip>
        <TaskStateFilterSwitch filter={filter} onChange={chooseFilter} />
      </div>
      {filter === 'all' ? (
        <>
          <ReviewQueue workspaceId={workspaceId} />
          <SuggestedTasksSection />
          <ProjectSectionsList
            draft={draft}
            renameTargetId={renameTargetId}
            onRenameTargetConsumed={() => setRenameTargetId(undefined)}
          />
        </>
      ) : (
        <TodoBuckets />
      )}
    </>
  );
}
