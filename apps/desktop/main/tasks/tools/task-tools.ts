import { type SdkTool, tool } from '@ostral/claude-agent-sdk/tools';
import type { TodoTask } from '@ostral/core/tasks/task';
import { taskFields, taskFiltersSchema } from '@ostral/core/tasks/task-input';
import { errorResult, jsonResult } from '@ostral/shared/session-tools/tool-result';
import { z } from 'zod';
import type { TasksServerContext } from '../../session-runtime/ports';
import type { TaskOrigin, TaskServiceResult } from '../task-operations';
import type { TaskToolDeps } from './tool-deps';
import {
  itemResult,
  labelToolView,
  listResult,
  projectToolView,
  taskListToolView,
  taskToolView,
} from './tool-views';

const SUGGEST_DESCRIPTION = `Create an AI-suggested Todo item for the user to review. A suggestion never starts a session of its own, so use this only for high-confidence, concrete follow-up work that you found in connected apps or recent sessions.

Do the homework first, so that the title and description are ready for the user to start the task later. Say in the rationale why it deserves attention. Put source-grounded context, links, constraints and draft instructions in the description.

False positives are worse than missing borderline items.`;

const CREATE_DESCRIPTION = `Create a trusted Todo item when the user asks to track work, or when this session reveals a concrete follow-up worth keeping. Do not sweep broadly just because this tool exists.

By default this only records the todo. Set start_work only when the user asks to begin now. If the task still comes back with the status "todo", it did not start: tell the user to start it from their task list.`;

const STALE = 'stale, superseded, duplicated or no longer relevant';

/**
 * Creating, updating and dismissing all answer through this, so the agent gets a task in the same
 * shape from each of them.
 */
const taskResult = itemResult('task', taskToolView);
const labelsResult = listResult('labels', labelToolView);

/** The agent that works on a finished task would go on unseen, unless it is the one that asks or the user watches it. */
async function stopAgentOf(
  finished: TaskServiceResult<TodoTask>,
  context: TasksServerContext,
  { sessionManager, taskRunner }: TaskToolDeps,
): Promise<void> {
  // Takes the result of the operation rather than a task, so callers can pass a failure on without
  // checking it first.
  const { sessions, viewingTracker } = sessionManager.context;
  // Falsy in three cases, and all of them leave nothing to stop: the operation failed, the task
  // has no session, or its session id no longer resolves.
  const session = finished.ok && finished.data.sessionId && sessions.resolve(finished.data.sessionId);
  // A heartbeat context has no sessionId, hence the "in" check. If chat s1 marks done the task
  // whose session is s1, this returns early; otherwise the agent would be stopped in the middle of
  // its own tool call.
  if (!session || ('sessionId' in context && context.sessionId === session.id)) return;
  // A session that the user has open goes on, since they can see it and stop it themselves.
  if (!viewingTracker.isBeingViewed(session.id, session.workspace.id))
    await taskRunner.stopAgentOf(finished.data);
}

const listedTaskId = z.uuid().describe('The id of a task that was listed or created.');
const filters = taskFiltersSchema.shape;

/**
 * The fields that both create tools share. The tools spread its shape and add or replace fields,
 * while create takes its output type. So a field that only one tool has, such as start_work, is
 * not known to create and must travel by another way.
 */
const newTaskInput = z.object({
  source_id: z.uuid().optional().describe('Only when the source context gives one explicitly.'),
  project_id: z
    .uuid()
    .nullish()
    .describe(
      'An existing project from "projects" in the list_tasks result. Take the best-matching active project when one clearly fits; omit this or pass null only when none does.',
    ),
  label_ids: taskFields.labelIds.optional().describe('Labels to attach, from list_labels.'),
  title: taskFields.title.describe('A short Todo title that the user sees.'),
  rationale: taskFields.rationale.optional().describe('Why the work is worth tracking, when that is useful.'),
  description: taskFields.description
    .optional()
    .describe(
      'Free-form, source-grounded notes: links, execution context and the details of what is wanted.',
    ),
});

export function createListTools(
  { workspaceId }: TasksServerContext,
  { operations }: TaskToolDeps,
): SdkTool[] {
  return [
    tool(
      'list_tasks',
      "List the workspace's Todo tasks and AI suggestions, with its active projects. Call this before you create a todo, so that you can update, complete, dismiss or deduplicate what exists.",
      {
        status: filters.status.describe('Only tasks with this status.'),
        projectId: filters.projectId.describe('Only tasks of this project.'),
        labelId: filters.labelId.describe('Only tasks with this label.'),
        sourceId: filters.sourceId.describe('Only tasks from this connected source.'),
        scheduledAtFrom: filters.scheduledAtFrom.describe('Only tasks scheduled at or after this time.'),
        scheduledAtBefore: filters.scheduledAtBefore.describe('Only tasks scheduled before this time.'),
        limit: z.int().min(1).max(50).default(20).describe('The most tasks to list. Open ones come first.'),
        offset: z.int().min(0).default(0).describe('How many to pass over, to go on with a long list.'),
      },
      async ({ limit, offset, ...chosen }) => {
        // The paging values are split from the filters, so whatever else the schema accepts
        // arrives in chosen and is passed on as a filter.
        const tasks = await operations.listTasks(workspaceId, { limit, offset }, chosen);
        // Without tasks there is no answer to give, so the call ends here. A failure to read the
        // projects is milder: the tasks are still returned, with an empty project list and
        // projectsError beside it.
        if (!tasks.ok) return errorResult(tasks.message);
        const projects = await operations.listProjects(workspaceId);
        // A full page is the only sign that more may follow. With limit 2 and offset 0, two tasks
        // give a note to go on at offset 2. A list that ends exactly at the page's edge gets the
        // note as well, and the next call then finds an empty page.
        return jsonResult({
          type: 'tasks',
          ...(tasks.data.length === limit && {
            note: `There may be more: go on with the offset ${offset + limit}, or filter by project or status.`,
          }),
          items: tasks.data.map(taskListToolView),
          ...(projects.ok
            ? { projects: projects.data.map(projectToolView) }
            : { projects: [], projectsError: projects.message }),
        });
      },
    ),
    tool(
      'list_labels',
      "List the user's labels, for label_ids. Call this before you set labels, and do not invent label ids.",
      { limit: z.int().min(1).max(200).optional().describe('The most labels to list (default 100).') },
      async ({ limit }) => labelsResult(await operations.listLabels(limit)),
    ),
  ];
}

/** A session that works on a task creates no others. */
export function createCreateTaskTools(context: TasksServerContext, { operations }: TaskToolDeps): SdkTool[] {
  // The origin comes as a separate argument because it is decided by the kind of chat and not by
  // the agent. For a standalone chat it also carries startWork.
  async function create(args: z.output<typeof newTaskInput>, from: TaskOrigin) {
    const {
      source_id: sourceId,
      project_id: projectId,
      label_ids: labelIds,
      title,
      rationale,
      description,
    } = args;
    const input = {
      workspaceId: context.workspaceId,
      sourceId,
      // Null says that no project fits, not that the user wants none.
      projectId: projectId ?? undefined,
      labelIds,
      title,
      rationale,
      description,
    };
    return taskResult(await operations.createTask(input, from));
  }

  // There is no default case, so under strict null checks a new kind of context fails to compile
  // until it is given its tools here.
  switch (context.kind) {
    case 'taskAttached':
      return [];
    case 'heartbeat':
      // The two fields after the spread replace the optional ones of the same name. A heartbeat
      // must therefore give a source and a rationale, and a call without either is refused before
      // create runs.
      return [
        tool(
          'create_task',
          SUGGEST_DESCRIPTION,
          {
            ...newTaskInput.shape,
            source_id: z.uuid().describe('The workspace source id from the connected-apps context.'),
            rationale: taskFields.rationale.describe(
              'Why Ostral is suggesting this work. The user judges by it whether to accept.',
            ),
          },
          (args) => create(args, { origin: 'heartbeat', heartbeatSessionId: context.heartbeatSessionId }),
        ),
      ];
    case 'standalone':
      // Here source and rationale stay optional. The session id goes along as notedIn, which ties
      // the task to the chat in which it came up.
      return [
        tool(
          'create_task',
          CREATE_DESCRIPTION,
          {
            ...newTaskInput.shape,
            start_work: z
              .boolean()
              .optional()
              .describe('True only when the user wants the work begun at once.'),
          },
          (args) => create(args, { origin: 'user', notedIn: context.sessionId, startWork: args.start_work }),
        ),
      ];
  }
}

/**
 * The only status accepted is "done", so this tool cannot reopen a task or start one.
 */
export function createUpdateTaskTool(context: TasksServerContext, deps: TaskToolDeps): SdkTool {
  return tool(
    'update_task',
    "Update a task's title, rationale, description, project or labels when new context changes what the user should review. Mark it done only when source evidence clearly shows that the work is complete.",
    {
      id: listedTaskId,
      title: taskFields.title.optional().describe('The new title.'),
      project_id: z
        .uuid()
        .nullish()
        .describe('Moves the task to this project. Null takes it out of its project.'),
      label_ids: taskFields.labelIds.nullish().describe('Replaces the labels. Null clears them all.'),
      rationale: taskFields.rationale.optional().describe('The new reason why the item deserves attention.'),
      description: taskFields.description
        .optional()
        .describe(
          'The new free-form context. It replaces the old, so repeat what still holds. What the user has written stays.',
        ),
      status: z
        .literal('done')
        .optional()
        .describe('Only when source evidence clearly shows the task complete.'),
    },
    async ({ id, project_id: projectId, label_ids: labelIds, ...fields }) => {
      // Null and undefined stay distinct here, unlike in create: null takes the task out of its
      // project or clears its labels, while undefined means that the agent said nothing about
      // them.
      const updated = await deps.operations.updateTask(id, { ...fields, projectId, labelIds });
      // Only a change to "done" sets a status, so editing a title or a label leaves a running
      // agent alone. A failed update comes this far too, and stopAgentOf ignores it.
      if (fields.status) await stopAgentOf(updated, context, deps);
      return taskResult(updated);
    },
  );
}

/**
 * The description depends on the kind of chat, but the handler is the same for both wordings.
 */
export function createDismissTaskTool(context: TasksServerContext, deps: TaskToolDeps): SdkTool {
  return tool(
    'dismiss_task',
    context.kind === 'heartbeat'
      ? `Cancel a suggested task that is ${STALE}. This removes it from what the user has to review.`
      : `Cancel a todo or a suggestion that is ${STALE}. It stays in the list of completed tasks with its words. So when something is to be gone for good, such as all that the user holds on a person, first take that out of the title, rationale and description with update_task, and tell the user which of their own notes in it you cannot change.`,
    { id: listedTaskId },
    async ({ id }) => {
      const dismissed = await deps.operations.dismissTask(id);
      // Needs no check of the status, because a dismissal that succeeds always ends the task.
      await stopAgentOf(dismissed, context, deps);
      return taskResult(dismissed);
    },
  );
}
