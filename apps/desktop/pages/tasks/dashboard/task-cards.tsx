/*
 * Draws the task cards of the dashboard: today, inbox, suggested and one for a project. Each card
 * takes or fetches its tasks, narrows or orders them with the section model and hands the rows to
 * a shared list. Today and Inbox cut their lists short through `FirstTasks` and end in a form for
 * a new task, whose defaults keep the task in the card where it was typed.
 */
import type { TaskProject } from '@ostral/core/tasks/project';
import type { TodoTask } from '@ostral/core/tasks/task';
import { countOf } from '@ostral/core/text/count-of';
import { Activity, Inbox, Sparkles } from 'lucide-react';
import { useState } from 'react';
import { navigate } from '../../routes/navigation';
import { Button } from '../../ui/button';
import { cn } from '../../ui/cn';
import { taskActions } from '../actions/task-actions';
import { ProjectIconButton } from '../icons/project-icon-button';
import { AddTaskForm } from '../lists/add-task-form';
import { CountPill } from '../lists/count-pill';
import { ProjectArchiveButton } from '../lists/project-archive-button';
import { SuggestedTaskList, useSuggestedTasks } from '../lists/suggested-tasks';
import { TaskList } from '../lists/task-list';
import { isOpenTask, sectionTasks, selectTodayTasks, sortOpenTasks, tasksIn } from '../model/section-tasks';
import { bucketDueDate } from '../model/todo-buckets';
import { useSectioning } from '../model/use-sectioning';
import { CARD_TITLE, SummaryCard } from './summary-card';

/**
 * Rows beyond this number are reached on the Today page, not by growing the card.
 */
const TODAY_ROWS = 4;
/**
 * Only the starting value: the inbox grows in place once the rest is asked for.
 */
const INBOX_ROWS = 5;

const BADGE = 'flex size-9 shrink-0 flex-col items-center justify-center rounded-lg bg-muted';
/**
 * `relative` also lifts the rows above the overlay of `ProjectCard`: both are positioned, and the
 * list comes later in the document, so it is painted on top and its rows stay clickable.
 */
const LIST = 'relative pr-1 pl-9';

interface FirstTasksProps {
  /**
   * Has to be the full, already sorted list, because both the cut and the number on the button are
   * taken from it. Six tasks with a `count` of 4 give four rows and "+2 more".
   */
  tasks: readonly TodoTask[];
  count: number;
  onShowAll: () => void;
}

/** Tasks that are due come first, and without the button one that is added here could seem to be lost. */
function FirstTasks({ tasks, count, onShowAll }: FirstTasksProps) {
  return (
    <>
      <TaskList tasks={tasks.slice(0, count)} />
      {tasks.length > count && (
        <Button variant="ghost" size="xs" className="-ml-2 text-muted-foreground" onClick={onShowAll}>
          +{tasks.length - count} more
        </Button>
      )}
    </>
  );
}

export function TodayCard({ tasks }: { tasks: readonly TodoTask[] }) {
  const sectioning = useSectioning();
  const groups = sectionTasks(selectTodayTasks(tasks, sectioning), sectioning);
  // Only these two groups are listed; tasks that `sectionTasks` puts in another group are left out
  // of the rows.
  const rows = tasksIn(groups, ['today', 'inProgress']);
  const openTodayPage = () => navigate({ kind: 'today' });
  // Uses the same `now` as the sectioning, so the date on the badge and the tasks below it agree
  // around midnight.
  const day = new Date(sectioning.now);
  // The form gives a new task today's due date; without it the task would have nothing to place it
  // under today.
  return (
    <SummaryCard
      aria-label="Today"
      header={
        <>
          <span className={cn(BADGE, 'font-semibold dark:bg-background')}>
            <span className="text-[9px] text-destructive-text uppercase leading-3">
              {day.toLocaleDateString(undefined, { weekday: 'short' })}
            </span>
            <span className="text-base leading-4">{day.getDate()}</span>
          </span>
          <h2 className={CARD_TITLE}>
            <button
              type="button"
              className="focus-ring rounded-sm ring-inset hover:underline"
              onClick={openTodayPage}
            >
              Today
            </button>
          </h2>
        </>
      }
    >
      <div className={LIST}>
        <FirstTasks tasks={rows} count={TODAY_ROWS} onShowAll={openTodayPage} />
        <AddTaskForm
          ariaLabel="Add a task"
          onAdd={(text) => taskActions.quickAdd(text, bucketDueDate('today'))}
        />
      </div>
    </SummaryCard>
  );
}

export function InboxCard({ tasks }: { tasks: readonly TodoTask[] }) {
  // Becomes `Infinity` on "Show all": the slice then takes every task, no length exceeds it, and
  // the button goes away. Nothing sets it back, so the list stays long until the card unmounts.
  const [count, setCount] = useState(INBOX_ROWS);
  // Expects tasks that are open and have no project, as the dashboard passes them, since the pill
  // counts whatever it gets. The form adds with `projectId: null`, so a new task belongs here too.
  return (
    <SummaryCard
      aria-label="Inbox"
      header={
        <>
          <span className={BADGE}>
            <Inbox className="size-4 text-muted-foreground" />
          </span>
          <h2 className={CARD_TITLE}>Inbox</h2>
          {tasks.length > 0 && <CountPill count={tasks.length} />}
        </>
      }
    >
      <div className={LIST}>
        <FirstTasks tasks={sortOpenTasks(tasks)} count={count} onShowAll={() => setCount(Infinity)} />
        <AddTaskForm
          ariaLabel="Add an inbox task"
          onAdd={(text) => taskActions.add(text, { projectId: null })}
        />
      </div>
    </SummaryCard>
  );
}

export function SuggestedCard() {
  const tasks = useSuggestedTasks();
  // Leaves out the whole card, header included, when there is nothing to suggest. The hook has to
  // run before this return, since hooks must be called on every render.
  if (tasks.length === 0) return null;
  return (
    <SummaryCard
      aria-label="Suggested"
      header={
        <>
          <span className={BADGE}>
            <Sparkles className="size-4 text-muted-foreground" />
          </span>
          <h2 className={CARD_TITLE}>Suggested</h2>
          <CountPill count={tasks.length} />
        </>
      }
    >
      <div className={LIST}>
        <SuggestedTaskList tasks={tasks} />
      </div>
    </SummaryCard>
  );
}

interface ProjectCardProps {
  project: TaskProject;
  /**
   * All tasks of the project, finished ones included; the card filters them itself.
   */
  tasks: readonly TodoTask[];
  sessionCount: number;
}

export function ProjectCard({ project, tasks, sessionCount }: ProjectCardProps) {
  const open = tasks.filter(isOpenTask);
  // Counted among the open tasks, so with three open and one of them `in_progress` the pill reads
  // "1 in flight" above three rows.
  const inFlight = open.filter(({ status }) => status === 'in_progress').length;
  // The hover colour depends on the title's button, whose overlay covers the card, so it does not
  // light up while the pointer is on a task row. The icon comes before that overlay in the
  // document and needs `z-local` to stay above it. A project without open tasks is reduced to its
  // header.
  return (
    <SummaryCard
      aria-label={project.name}
      className={cn(
        'transition-colors has-[h2>button:hover]:bg-foreground-3',
        project.archived && 'opacity-70',
      )}
      header={
        <>
          <span className="z-local ml-0.75 flex">
            <ProjectIconButton project={project} />
          </span>
          <h2 className={CARD_TITLE}>
            {/* Its overlay makes the whole card its target, apart from the controls and rows above it. */}
            <button
              type="button"
              className="outline-none after:absolute after:inset-0 after:rounded-xl after:ring-ring focus-visible:after:ring-2"
              onClick={() => navigate({ kind: 'project', projectId: project.id })}
            >
              {project.name}
            </button>
          </h2>
          {inFlight > 0 && (
            <CountPill count={inFlight}>
              <Activity />
              {inFlight} in flight
            </CountPill>
          )}
          {sessionCount > 0 && <CountPill count={sessionCount}>{countOf(sessionCount, 'chat')}</CountPill>}
          <span className="flex-1" />
          <ProjectArchiveButton project={project} />
        </>
      }
    >
      {open.length > 0 && (
        <div className={LIST}>
          <TaskList tasks={open} showProjectMenu={false} />
        </div>
      )}
    </SummaryCard>
  );
}
