/*
 * Lists the tasks with the status `suggested` and lets the user accept or dismiss them. The hook
 * picks them from the data store, the section wraps them in a collapsible block, and a row sends
 * its decision to the task actions. No row is removed by hand: once a task's status changes in the
 * store, the filter drops it. `SuggestedTaskList` takes its tasks as a prop, so it does not depend
 * on the hook.
 */
import { markdownPreview } from '@ostral/core/markdown/markdown-preview';
import type { TodoTask } from '@ostral/core/tasks/task';
import { taskNotes } from '@ostral/core/tasks/user-updates';
import { Sparkles } from 'lucide-react';
import { useState } from 'react';
import { useShallow } from 'zustand/shallow';
import { CompactMarkdown } from '../../rich-content/markdown/markdown-renderer';
import { useDataStore } from '../../stores/data/data-state';
import { Button } from '../../ui/button';
import { cn } from '../../ui/cn';
import { CollapsibleSection } from '../../ui/collapsible-section';
import { PastDay } from '../../ui/past-day';
import { taskActions } from '../actions/task-actions';
import { taskDisplayTitle } from '../model/task-text';

/**
 * `filter` builds a new array on each run, which would count as a change at every update of the
 * store. `useShallow` compares the elements and gives back the former array while it holds the
 * same tasks in the same order.
 */
export const useSuggestedTasks = () =>
  useDataStore(useShallow(({ tasks }) => tasks.filter(({ status }) => status === 'suggested')));

function SuggestedTaskRow({ task }: { task: TodoTask }) {
  const [isBusy, setBusy] = useState(false);
  // Closed, the row shows the notes as a preview cut to two lines, inside the button. Open, they
  // are rendered in full below it, where their text can be selected.
  const [isExpanded, setExpanded] = useState(false);
  const title = taskDisplayTitle(task);
  const notes = taskNotes(task);

  /** The row goes once the task is no longer a suggestion. */
  async function decide(decision: 'accept' | 'dismiss'): Promise<void> {
    // Disables both buttons while the action runs, so that a second click cannot send another
    // decision. If the action resolves and the task is still a suggestion, they work again.
    setBusy(true);
    await taskActions[decision](task.id);
    setBusy(false);
  }

  return (
    <li
      className={cn(
        '-mx-1.5 flex items-start gap-2 rounded-lg p-1.5 hover:bg-foreground/4',
        isBusy && 'opacity-60',
      )}
    >
      <div className="min-w-0 flex-1">
        <button
          type="button"
          aria-expanded={isExpanded}
          className="focus-ring wrap-break-word block w-full rounded-sm text-start"
          onClick={() => setExpanded(!isExpanded)}
        >
          <span dir="auto" className="block text-base leading-6">
            {title}
          </span>
          {!isExpanded && (
            <span dir="auto" className="line-clamp-2 text-muted-foreground text-xs">
              {markdownPreview(notes)}
            </span>
          )}
        </button>
        {isExpanded && <CompactMarkdown className="select-text">{notes}</CompactMarkdown>}
      </div>
      <span className="flex h-6.5 shrink-0 items-center empty:hidden">
        <PastDay event="Last changed" time={task.updatedAt} />
      </span>
      <Button
        variant="outline"
        size="xs"
        aria-label={`Accept ${title}`}
        disabled={isBusy}
        onClick={() => void decide('accept')}
      >
        Accept
      </Button>
      <Button
        variant="ghost"
        size="xs"
        aria-label={`Dismiss ${title}`}
        disabled={isBusy}
        onClick={() => void decide('dismiss')}
      >
        Dismiss
      </Button>
    </li>
  );
}

export function SuggestedTaskList({ tasks }: { tasks: readonly TodoTask[] }) {
  return (
    <ul>
      {tasks.map((task) => (
        <SuggestedTaskRow key={task.id} task={task} />
      ))}
    </ul>
  );
}

/** What the heartbeat found for the user to do. Absent when there is nothing. */
export function SuggestedTasksSection() {
  const tasks = useSuggestedTasks();
  if (tasks.length === 0) return null;
  return (
    <CollapsibleSection
      collapsible
      label="Suggested"
      count={tasks.length}
      leading={<Sparkles className="size-3.5 text-muted-foreground" />}
    >
      <SuggestedTaskList tasks={tasks} />
    </CollapsibleSection>
  );
}
