/*
 * Shows one project: its chats, its tasks by group, and the means to add tasks or to archive it.
 * The page looks the project up in the store by the id of the route and passes it to the known
 * page, or shows a note. Tasks and chats are read from the stores at render, so an added task
 * appears once the store holds it, not through state kept here.
 */
import { markdownPreview } from '@ostral/core/markdown/markdown-preview';
import type { TaskProject } from '@ostral/core/tasks/project';
import { countOf } from '@ostral/core/text/count-of';
import { Archive, ArchiveRestore, ArrowUp, MessageSquare, Mic } from 'lucide-react';
import { navigateToSession } from '../../routes/navigation';
import { useIsOffered } from '../../stores/data/data-hooks';
import { useDataStore } from '../../stores/data/data-state';
import type { SessionListMeta } from '../../stores/session/session-list-meta';
import { Button } from '../../ui/button';
import { ColorPill } from '../../ui/color-pill';
import { IconButton } from '../../ui/icon-button';
import { projectsClient } from '../actions/projects-client';
import { taskActions } from '../actions/task-actions';
import { ProjectIconButton } from '../icons/project-icon-button';
import { TaskGroupSections } from '../lists/task-group-sections';
import { type AddTask, useTaskDraft } from '../lists/use-task-draft';
import { OPEN_GROUPS, sectionTasks, tasksIn } from '../model/section-tasks';
import { bucketDueDate } from '../model/todo-buckets';
import { useProjectSessions } from '../model/use-project-sessions';
import { useSectioning } from '../model/use-sectioning';
import { TasksPageBody, TasksPageNote } from './tasks-page-body';
import { TasksPageHeader } from './tasks-page-header';

/**
 * The text lives in useTaskDraft, which supplies the field's props and the submit handler. The
 * send button is disabled while the text is blank: "  " trims to nothing.
 */
function ProjectTaskInput({ onAdd }: { onAdd: AddTask }) {
  const { submit, inputProps } = useTaskDraft('Add a task', onAdd);
  // Where transcription is offered, the microphone is shown but disabled. Its class keeps pointer
  // events on, so that hovering can still reach it.
  const offersDictation = useIsOffered('transcription');
  return (
    <form className="input-container -mr-1 -ml-9 flex h-13 items-center gap-1.5 pr-3 pl-4" onSubmit={submit}>
      <input
        dir="auto"
        aria-label="Add a task"
        placeholder="Add a task…"
        className="h-full min-w-0 flex-1 text-base outline-none placeholder:text-muted-foreground"
        {...inputProps}
      />
      {offersDictation && (
        <IconButton disabled label="Voice dictation (coming soon)" className="disabled:pointer-events-auto">
          <Mic />
        </IconButton>
      )}
      <Button
        type="submit"
        size="icon"
        aria-label="Send"
        className="size-7 rounded-full"
        disabled={!inputProps.value.trim()}
      >
        <ArrowUp />
      </Button>
    </form>
  );
}

/**
 * The title of a chat falls from its name to its preview, then to a fixed text. The fallbacks use
 * || so that an empty name is passed over as well as a missing one. A click hands the project on
 * as the origin of the navigation.
 */
function ProjectSessionList({
  projectId,
  sessions,
}: {
  projectId: string;
  sessions: readonly SessionListMeta[];
}) {
  return (
    <ul aria-label="Chats" className="-mr-1 -ml-9">
      {sessions.map(({ id, name, preview, description }) => (
        <li key={id}>
          <button
            type="button"
            className="focus-ring flex w-full gap-3 rounded-lg px-2.5 py-2 text-left hover:bg-foreground/4"
            onClick={() => navigateToSession(id, { fromKind: 'project', fromId: projectId })}
          >
            <MessageSquare className="mt-1 size-3.5 shrink-0 text-muted-foreground" />
            <span className="min-w-0">
              <span className="block truncate text-base">
                {name || markdownPreview(preview) || 'Untitled chat'}
              </span>
              {description && (
                <span className="block truncate text-muted-foreground text-xs">
                  {markdownPreview(description)}
                </span>
              )}
            </span>
          </button>
        </li>
      ))}
    </ul>
  );
}

function KnownProjectPage({ project }: { project: TaskProject }) {
  const { id: projectId, archived } = project;
  // The filter runs outside the selector, which returns the store's own array; filtering inside it
  // would build a new array at every call.
  const tasks = useDataStore((state) => state.tasks).filter((task) => task.projectId === projectId);
  const groups = sectionTasks(tasks, useSectioning());
  // A project without chats has no entry in the map, hence the empty list.
  const sessions = useProjectSessions().get(projectId) ?? [];
  // Sets no time, which is why both the tasks group and the later group can use it.
  const add: AddTask = (text) => taskActions.add(text, { projectId });
  // The due date is worked out when the task is added, not at render, so a page that was left open
  // does not use an old one.
  const addForToday: AddTask = (text) =>
    taskActions.add(text, { projectId, scheduledAt: bucketDueDate('today') });

  // The summary adds chats to the tasks of the open groups: 2 chats and 3 such tasks give a count
  // of 5. For an archived project the groups get an empty onAdd, in step with the input that is
  // left out.
  return (
    <>
      <TasksPageHeader
        title={project.name}
        titleLeading={<ProjectIconButton project={project} />}
        badge={archived && <ColorPill icon={<Archive />}>Archived</ColorPill>}
        summary={countOf(sessions.length + tasksIn(groups, OPEN_GROUPS).length, 'item')}
        actions={
          <Button variant="outline" size="xs" onClick={() => projectsClient.toggleArchived(project)}>
            {archived ? <ArchiveRestore /> : <Archive />}
            {archived ? 'Restore' : 'Archive'}
          </Button>
        }
      />
      <TasksPageBody>
        {/* An archived project takes no new tasks. */}
        {!archived && <ProjectTaskInput onAdd={add} />}
        {sessions.length > 0 && <ProjectSessionList projectId={projectId} sessions={sessions} />}
        <TaskGroupSections
          groups={groups}
          onAdd={archived ? {} : { today: addForToday, tasks: add, later: add }}
        />
      </TasksPageBody>
    </>
  );
}

export function ProjectPage({ match }: { match: { projectId: string } }) {
  // Found anew at each render that the store causes, so a rename shows at once and a removed
  // project gives way to the note.
  const project = useDataStore(({ projects }) => projects.find(({ id }) => id === match.projectId));
  // The key remounts the page when the route moves to another project, so that local state below
  // it does not carry over.
  if (project) return <KnownProjectPage key={project.id} project={project} />;
  // TasksPageBody holds the note back until tasks and projects have loaded, so a project that is
  // merely not there yet is not declared gone.
  return (
    <>
      <TasksPageHeader title="Project" />
      <TasksPageBody>
        <TasksPageNote>This project no longer exists.</TasksPageNote>
      </TasksPageBody>
    </>
  );
}
