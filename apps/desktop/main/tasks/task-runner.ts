import type { TaskRunResult } from '@ostral/contract/resources/tasks';
import { toErrorMessage } from '@ostral/core/errors/error-message';
import type { ExecutionRequest } from '@ostral/core/tasks/prepared-delivery';
import { isFinishedTask, type TodoTask } from '@ostral/core/tasks/task';
import { normalizeTaskTitle, type TaskPatch, type TaskRuntimePatch } from '@ostral/core/tasks/task-input';
import { mainLog } from '@ostral/shared/logging/logger';
import { handOverDraft } from '../sessions/metadata/add-to-draft';
import { unarchiveSession } from '../sessions/metadata/flag-and-archive';
import { releaseFromTask, renameSession, setSessionProject } from '../sessions/metadata/session-settings';
import { isSessionActive } from '../sessions/session-activity';
import type { SessionInstance } from '../sessions/session-instance';
import { type BackendAnswer, dataOrThrow } from './backend-answer';
import { toContextBlocks } from './delivery-blocks';
import type { TaskDeps } from './task-deps';
import { createTaskSession } from './task-session';

interface TaskThread {
  taskId: string;
  sessionId: string;
}

type Intent = ExecutionRequest['intent'];

/** Turns a task into a working session: prepared by the backend, created here, recorded on the task, then sent. */
export class TaskRunner {
  /** By task id. */
  private readonly launches = new Map<
    string,
    { request: ExecutionRequest; result: Promise<TaskRunResult> }
  >();

  /** The tasks whose agent was at work when they were finished. */
  private readonly stopped = new Set<string>();

  constructor(private readonly deps: TaskDeps) {}

  /** A task that has a session already is answered with that one, which is told the instruction. */
  start(id: string, instruction?: string): Promise<TaskRunResult> {
    const request = { intent: 'start', instruction } as const;
    return this.oneAtATime(id, request, async () => {
      const task = await this.fetchTask(id);
      if (!task.sessionId) return this.launch(task, request);
      this.keepTodoSessionHidden(task);
      if (instruction) {
        const sent = await this.deps.sessionManager.sendMessage(task.sessionId, instruction);
        if (sent.isUnsent) throw new Error(sent.blockedReason);
      }
      return { sessionId: task.sessionId, item: task };
    });
  }

  /**
   * Gives the task a new session, with what the user had begun to type. The earlier one stays, stopped, as an ordinary
   * chat: nothing else would lead to it.
   */
  retry(id: string, instruction?: string): Promise<TaskRunResult> {
    const { context } = this.deps.sessionManager;
    const request = { intent: 'retry', instruction } as const;
    return this.oneAtATime(id, request, async () => {
      const task = await this.fetchTask(id);
      if (!task.sessionId) throw new Error('Task retry requires an existing primary session');
      if (task.status !== 'suggested' && task.status !== 'in_progress')
        throw new Error('Task retry requires an active task');
      const retried = await this.launch(task, request);
      const earlier = this.sessionOf(task);
      if (earlier) {
        await this.endWork(earlier);
        releaseFromTask(context, earlier);
        const next = this.sessionOf(retried);
        if (next) handOverDraft(context, earlier, next);
      }
      return retried;
    });
  }

  /** A task and its chat have one name and one project. */
  async update(id: string, patch: TaskPatch): Promise<BackendAnswer<TodoTask>> {
    const { taskApi, sessionManager } = this.deps;
    const answer = await taskApi.patchTask(id, patch);
    if (answer.kind !== 'data' || !answer.data.sessionId) return answer;
    const { sessionId, title, projectId } = answer.data;
    if (patch.title) renameSession(sessionManager.context, sessionId, title);
    if (patch.projectId !== undefined)
      setSessionProject(sessionManager.context, sessionId, projectId ?? undefined);
    return answer;
  }

  async renameWithChat(id: string, name: string): Promise<void> {
    const title = normalizeTaskTitle(name);
    if (!title) return;
    try {
      await dataOrThrow(this.deps.taskApi.patchTask(id, { title }), 'tasks patch failed');
      this.deps.broadcastInvalidation('tasks');
    } catch (error) {
      mainLog.warn(`[tasks] task ${id} was not renamed with its chat`, error);
    }
  }

  /** Starts a task that was just created, if the backend agrees. Otherwise it stays the plain todo it is. */
  async startOptimisticTaskRunForItem(task: TodoTask): Promise<TodoTask> {
    const request = { intent: 'optimistic_start' } as const;
    try {
      return (await this.oneAtATime(task.id, request, () => this.launch(task, request))).item;
    } catch (error) {
      // No warning: a backend may decline every one of these.
      mainLog.info('[tasks] optimistic run not started', { taskId: task.id, reason: toErrorMessage(error) });
      return task;
    }
  }

  async accept(id: string): Promise<TodoTask> {
    const task = await this.fetchTask(id);
    const status = task.sessionId ? 'in_progress' : 'todo';
    const accepted = await dataOrThrow(this.deps.taskApi.patchTask(id, { status }), 'tasks patch failed');
    this.keepTodoSessionHidden(task);
    return accepted;
  }

  async finish(id: string, status: 'done' | 'canceled'): Promise<TodoTask> {
    // A start that is under way would set it to work again.
    await this.launches.get(id)?.result.catch(() => undefined);
    const task = await dataOrThrow(this.deps.taskApi.patchTask(id, { status }), 'tasks patch failed');
    await this.stopAgentOf(task);
    return task;
  }

  /** For a finished task, on which its agent would work on unseen. */
  async stopAgentOf(task: TodoTask): Promise<void> {
    this.stopped.delete(task.id);
    const session = this.sessionOf(task);
    // A command that runs in the background may be what was wanted, such as a server.
    if (session && (await this.endWork(session, { sparesCommands: task.status === 'done' })))
      this.stopped.add(task.id);
  }

  /** For the undo of a bulk change: puts a finished task back as it was, at work too. */
  async undoFinish(id: string, before: TaskRuntimePatch): Promise<TodoTask> {
    const task = await this.patchRuntime(id, before);
    const session = this.sessionOf(before);
    if (this.stopped.delete(id) && session)
      await this.deps.sessionManager.sendMessage(session.id, 'Continue', undefined, undefined, {
        modelContextBlocks: [],
      });
    return task;
  }

  /** Gives a finished task back with its chat, if that is still there, and starts nothing. */
  async reopen(id: string): Promise<TodoTask> {
    const { sessionId } = await this.fetchTask(id);
    const { context } = this.deps.sessionManager;
    if (!sessionId || !context.sessions.resolve(sessionId))
      return this.patchRuntime(id, { status: 'todo', sessionId: null });
    // Marking the task done in the chat has archived that.
    await unarchiveSession(context, sessionId);
    return this.patchRuntime(id, { status: 'in_progress', sessionId });
  }

  /** For an agent that now waits: the lists show no question or follow-up of a finished task. */
  async takeUp(thread: TaskThread): Promise<void> {
    const session = this.sessionOf(thread);
    // The user may just have finished the task, which stops the agent.
    if (session && isSessionActive(session)) await this.reopenWithChat(thread);
  }

  /** For a chat that the user takes out of the archive, as by Undo: a task that was finished comes back with it. */
  async reopenWithChat({ taskId, sessionId }: TaskThread): Promise<void> {
    try {
      const task = await this.fetchTask(taskId);
      if (!isFinishedTask(task) || task.sessionId !== sessionId) return;
      await this.patchRuntime(taskId, { status: 'in_progress', sessionId });
      this.deps.broadcastInvalidation('tasks');
    } catch (error) {
      mainLog.warn(`[tasks] finished task ${taskId} was not taken up again`, error);
    }
  }

  patchRuntime(id: string, patch: TaskRuntimePatch): Promise<TodoTask> {
    return dataOrThrow(this.deps.taskApi.patchTaskRuntime(id, patch), 'tasks runtime patch failed');
  }

  private sessionOf({ sessionId }: Pick<TodoTask, 'sessionId'>): SessionInstance | null {
    return sessionId ? this.deps.sessionManager.context.sessions.resolve(sessionId) : null;
  }

  /** Ends what the session's agent does, also in the background. False when there was nothing. */
  private async endWork(session: SessionInstance, { sparesCommands = false } = {}): Promise<boolean> {
    if (isSessionActive(session)) await this.deps.sessionManager.cancelProcessing(session.id);
    else if (session.backgroundTasks.some(({ type }) => type === 'agent' || !sparesCommands))
      session.agent?.endEngine?.();
    else return false;
    return true;
  }

  /** A repeated request joins the one in flight, and any other waits for it. */
  private oneAtATime(
    id: string,
    request: ExecutionRequest,
    run: () => Promise<TaskRunResult>,
  ): Promise<TaskRunResult> {
    const earlier = this.launches.get(id);
    if (earlier?.request.intent === request.intent && earlier.request.instruction === request.instruction)
      return earlier.result;
    const result = (earlier ? earlier.result.then(run, run) : run()).finally(() => {
      if (this.launches.get(id)?.result === result) this.launches.delete(id);
    });
    this.launches.set(id, { request, result });
    return result;
  }

  /** On a failure the task is as it was, and the new session is gone. */
  private async launch(task: TodoTask, request: ExecutionRequest): Promise<TaskRunResult> {
    const { taskApi, sessionManager } = this.deps;
    const { intent, instruction } = request;
    const prepared = await dataOrThrow(
      taskApi.prepareTaskExecution(task.id, request),
      'Failed to prepare task execution',
      { withBody: true },
    );
    const { session, humanText } = prepared.delivery;
    const sessionId = await createTaskSession(this.deps, task, session);

    let item: TodoTask | undefined;
    try {
      item = await this.patchRuntime(task.id, {
        status: session.taskRuntimePatchAfterCreate.status,
        sessionId,
      });
      const modelContextBlocks = toContextBlocks(prepared);
      // Without blocks, a start that the user asked for counts as their own message.
      const isProgrammatic = modelContextBlocks.length > 0 || intent === 'optimistic_start';
      const options = isProgrammatic ? { modelContextBlocks } : undefined;
      const { isUnsent, blockedReason } = await sessionManager.sendMessage(
        sessionId,
        humanText,
        undefined,
        undefined,
        options,
      );
      if (isUnsent) throw new Error(blockedReason);
      // A later attempt cannot see this one's chat. A message that counts as the user's own is on the task already.
      if (isProgrammatic && instruction)
        await sessionManager.context.services.appendTaskUserUpdate?.({
          taskId: task.id,
          sessionId,
          messageId: sessionId,
          message: instruction,
          nowMs: Date.now(),
        });
      return { sessionId, item };
    } catch (error) {
      mainLog.warn(
        `tasks.run(${intent}): ${item ? 'send' : 'attach'} failed for session ${sessionId}`,
        error,
      );
      if (item) await this.putBack(task, intent);
      await this.discardSession(sessionId, intent);
      throw error;
    }
  }

  private async putBack({ id, status, sessionId }: TodoTask, intent: Intent): Promise<void> {
    await this.patchRuntime(id, { status, sessionId }).catch((error: unknown) =>
      mainLog.warn(`tasks.run(${intent}): rollback PATCH failed for ${id}`, error),
    );
    this.deps.broadcastInvalidation('tasks');
  }

  private async discardSession(sessionId: string, intent: Intent): Promise<void> {
    await this.deps.sessionManager
      .deleteSession(sessionId)
      .catch((error: unknown) =>
        mainLog.warn(`tasks.run(${intent}): rollback session delete failed for ${sessionId}`, error),
      );
    this.deps.broadcastInvalidation('sessions');
  }

  private fetchTask(id: string): Promise<TodoTask> {
    return dataOrThrow(this.deps.taskApi.fetchTask(id), 'tasks get failed');
  }

  private keepTodoSessionHidden({ sessionId }: TodoTask): void {
    if (sessionId) this.deps.sessionManager.setSessionHidden(sessionId, true);
  }
}
