/*
 * Renders the dropdown of actions for one task, together with the two dialogs it can open. The
 * task's status, its session id and the state of the session's agent decide which entries appear,
 * and a choice goes on to taskActions, sessionStore or openTaskSession. The menu's open state is
 * held here so that a picker inside a submenu can close the whole menu. The dialogs stand beside
 * the menu, not inside it, so they stay mounted when it closes. Starting or rerunning a task leads
 * to its session unless the user has turned to something else in the meantime.
 */
import { isFinishedTask, type TodoTask } from '@ostral/core/tasks/task';
import { isAgentActive } from '@ostral/core/transcript/agent-state';
import {
  Bug,
  Calendar,
  Database,
  Ellipsis,
  Folder,
  type LucideIcon,
  MessageSquare,
  Play,
  RotateCw,
  Square,
  StepForward,
  Tag,
} from 'lucide-react';
import { type ReactNode, useState } from 'react';
import { isTypingTarget } from '../../keyboard/typing';
import { useDataStore } from '../../stores/data/data-state';
import { useSessionMeta } from '../../stores/session/session-hooks';
import { sessionStore } from '../../stores/session/session-store';
import { watchForMove } from '../../stores/workspace/watch-for-move';
import {
  DropdownItem,
  DropdownMenu,
  DropdownPanel,
  DropdownSeparator,
  DropdownSub,
  DropdownSubPanel,
  DropdownSubTrigger,
  DropdownTrigger,
} from '../../ui/dropdown-menu';
import { IconButton } from '../../ui/icon-button';
import { openTaskSession, taskActions } from '../actions/task-actions';
import { schedulePresets } from '../model/task-dates';
import { ProjectCombobox } from '../pickers/project-picker';
import { SearchOrCreateCombobox } from '../pickers/search-or-create-combobox';
import { TaskBugReportDialog } from './task-bug-report-dialog';
import { TaskMetadataDialog } from './task-metadata-dialog';

interface SubmenuProps {
  icon: LucideIcon;
  label: string;
  /** A menu may hold only rows, so a panel with a search field is a dialog. */
  role?: 'menu' | 'dialog';
  children: ReactNode;
}

/**
 * The same `role` goes to the trigger's aria-haspopup and to the panel, so what is announced and
 * what opens agree. The orientation is passed as undefined because ARIA does not define it for a
 * dialog.
 */
function Submenu({ icon: Icon, label, role = 'menu', children }: SubmenuProps) {
  return (
    <DropdownSub>
      <DropdownSubTrigger aria-haspopup={role}>
        <Icon />
        {label}
      </DropdownSubTrigger>
      <DropdownSubPanel role={role} aria-orientation={undefined}>
        {children}
      </DropdownSubPanel>
    </DropdownSub>
  );
}

function Entry({
  icon: Icon,
  label,
  onSelect,
}: {
  icon: LucideIcon;
  label: string;
  /**
   * The `unknown` result lets a caller pass a handler that returns a promise; nothing here waits
   * for it.
   */
  onSelect: () => unknown;
}) {
  return (
    <DropdownItem onSelect={onSelect}>
      <Icon />
      {label}
    </DropdownItem>
  );
}

async function openOnceStarted(starting: Promise<TodoTask | undefined>): Promise<void> {
  // Has to begin before the await, or a move made while the request runs would go unnoticed.
  const hasMovedOn = watchForMove();
  const task = await starting;
  // Asked after the wait, so that typing begun in the meantime also keeps the user in place.
  // `task` can be undefined here and is handed on as it is.
  if (!hasMovedOn() && !isTypingTarget(document.activeElement)) openTaskSession(task);
}

/**
 * 'Later' is added to the presets with a null time, which setSchedule receives in place of a date.
 * The label is also the React key, so no preset may share one.
 */
function DueDatePresetItems({ taskId }: { taskId: string }) {
  return [...schedulePresets(), { label: 'Later', time: null }].map(({ label, time }) => (
    <DropdownItem key={label} onSelect={() => taskActions.setSchedule(taskId, time)}>
      {label}
    </DropdownItem>
  ));
}

/**
 * toggleLabel gets the whole task, not just its id, and the ticked labels come from that same
 * `task` prop.
 */
function TaskLabelPicker({ task }: { task: TodoTask }) {
  return (
    <SearchOrCreateCombobox
      items={useDataStore((state) => state.taskLabels)}
      selectedIds={task.labelIds}
      inputAriaLabel="Search or create label"
      emptyWhenNoItemsLabel="No labels yet — type a name to create one."
      onSelect={({ id }) => taskActions.toggleLabel(task, id)}
      onCreate={taskActions.createLabel}
    />
  );
}

/** `hasSession` is false also when the task's session was deleted; then only a rerun can give it a new one. */
export function TaskActionsMenu({ task, hasSession }: { task: TodoTask; hasSession: boolean }) {
  // Controlled so that ProjectCombobox can close the whole menu through onClose; the label picker
  // gets no such callback.
  const [open, setOpen] = useState(false);
  // Undefined means no dialog. One value for both keeps them from being open together.
  const [dialog, setDialog] = useState<'metadata' | 'report'>();
  const { id, sessionId } = task;
  const isOpenTask = !isFinishedTask(task);
  // Without session data the agent counts as 'idle', so a task that was never started needs no
  // case of its own.
  const isWorking = isAgentActive(useSessionMeta(sessionId)?.sessionState ?? 'idle');
  const closeDialog = () => setDialog(undefined);

  // An unfinished task whose session was deleted still has a `sessionId` but no `hasSession`: it
  // gets Rerun and View metadata, but not Continue or View full session. A finished task with a
  // session gets View full session and Report issue, but neither Rerun nor Continue. With no
  // session and a finished task the middle group is empty, and its separator is left out so that
  // two do not meet.
  return (
    <>
      <DropdownMenu open={open} onOpenChange={setOpen}>
        <DropdownTrigger asChild>
          <IconButton
            label="Task actions"
            size="sm"
            className="opacity-0 focus-visible:opacity-100 group-hover/task:opacity-100 aria-expanded:opacity-100"
          >
            <Ellipsis />
          </IconButton>
        </DropdownTrigger>
        <DropdownPanel align="end" className="min-w-45">
          <Submenu icon={Calendar} label="Set due date">
            <DueDatePresetItems taskId={id} />
          </Submenu>
          <Submenu icon={Folder} label="Set project" role="dialog">
            <ProjectCombobox
              currentProjectId={task.projectId}
              onSelect={(project) => taskActions.toggleProject(task, project.id)}
              onClose={() => setOpen(false)}
            />
          </Submenu>
          <Submenu icon={Tag} label="Set labels" role="dialog">
            <TaskLabelPicker task={task} />
          </Submenu>
          {(hasSession || isOpenTask) && <DropdownSeparator />}
          {isOpenTask &&
            (sessionId ? (
              <Entry icon={RotateCw} label="Rerun" onSelect={() => openOnceStarted(taskActions.rerun(id))} />
            ) : (
              <Entry icon={Play} label="Start task" onSelect={() => openOnceStarted(taskActions.start(id))} />
            ))}
          {hasSession && sessionId && (
            <>
              {isWorking && (
                <Entry icon={Square} label="Stop" onSelect={() => sessionStore.cancelProcessing(sessionId)} />
              )}
              {isOpenTask && (
                <Entry
                  icon={StepForward}
                  label="Continue"
                  onSelect={() => sessionStore.sendMessage(sessionId, 'Continue', { priority: 'now' })}
                />
              )}
              <Entry icon={MessageSquare} label="View full session" onSelect={() => openTaskSession(task)} />
              <Entry icon={Bug} label="Report issue" onSelect={() => setDialog('report')} />
            </>
          )}
          <DropdownSeparator />
          <Entry icon={Database} label="View metadata" onSelect={() => setDialog('metadata')} />
        </DropdownPanel>
      </DropdownMenu>
      {dialog === 'metadata' && <TaskMetadataDialog task={task} onClose={closeDialog} />}
      {dialog === 'report' && sessionId && (
        <TaskBugReportDialog task={task} sessionId={sessionId} onClose={closeDialog} />
      )}
    </>
  );
}
