/*
 * Wraps the backend's task endpoints in typed functions over one `backendFetch`. A request goes
 * through `send`, which builds the URL and words an unreachable server; most endpoints then pass
 * the response and a zod schema to `readAnswer`, so callers get a `BackendAnswer` and branch on
 * its `kind`. The `mark…` functions differ: they skip the schema and give back the bare HTTP
 * outcome. Two lists are gathered page by page with `getAll`, while the others return the one page
 * that was asked for.
 */
import {
  type ExecutionRequest,
  preparedTaskDeliverySchema,
  preparedTaskExecutionSchema,
} from '@ostral/core/tasks/prepared-delivery';
import { type NewProject, type ProjectPatch, taskProjectSchema } from '@ostral/core/tasks/project';
import { MAX_DISMISSED_AT_ONCE, type NewReviewItem, reviewItemSchema } from '@ostral/core/tasks/review-item';
import {
  dueScheduledDispatchSchema,
  type NewScheduledDispatch,
  type ScheduledDispatchPatch,
  scheduledTaskDispatchSchema,
} from '@ostral/core/tasks/scheduled-dispatch';
import { type SessionWake, sessionWakeSchema } from '@ostral/core/tasks/session-wake';
import { todoTaskSchema } from '@ostral/core/tasks/task';
import type { NewTask, TaskFilters, TaskPatch, TaskRuntimePatch } from '@ostral/core/tasks/task-input';
import { type NewTaskLabel, type TaskLabelPatch, taskLabelSchema } from '@ostral/core/tasks/task-label';
import { z } from 'zod';
import { buildUrl, jsonRequest } from '../backend/api-client';
import type { BackendFetch } from '../backend/backend-fetch';
import { type BackendAnswer, readAnswer } from './backend-answer';

const SCHEDULED_DISPATCHES = '/scheduled-task-dispatches';
const WAKES = `${SCHEDULED_DISPATCHES}/session-wakes`;

/**
 * `id` fills the `{id}` in a path; paths without one leave it out. Query values may be undefined,
 * so optional filters can be passed on as they are.
 */
interface CallOptions {
  id?: string;
  query?: Record<string, string | number | boolean | undefined>;
  body?: object;
}

interface Page {
  limit: number;
  offset?: number;
}

/** The user and the agent are shown this error, and `fetch` says no more than "fetch failed". */
function explainUnreachable(cause: unknown): never {
  // `fetch` reports a network failure as a TypeError. Anything else, such as an abort, goes on
  // unchanged, so that it is not taken for a lost connection.
  if (!(cause instanceof TypeError)) throw cause;
  throw new Error('The server could not be reached. Check your connection and try again.', { cause });
}

/**
 * Derived from the returned object, so an endpoint added there is part of the type at once.
 */
export type TaskApi = ReturnType<typeof createTaskApi>;

/** The backend's task endpoints, one function each. They reject only when no readable answer came. */
export function createTaskApi(backendFetch: BackendFetch) {
  function send(method: string, path: string, { id = '', query = {}, body }: CallOptions): Promise<Response> {
    // `?.` leaves out just null and undefined, so `false` and 0 are sent as "false" and "0". A
    // test for truthiness would lose `archived: false`.
    const search = Object.fromEntries(Object.entries(query).map(([key, value]) => [key, value?.toString()]));
    // Only a rejected request gets here. A response with an error status resolves as usual and is
    // left for `readAnswer` or `mark` to judge.
    return backendFetch(
      buildUrl(`/api/v1${path}`, { id }, search),
      body ? jsonRequest(method, body) : { method },
    ).catch(explainUnreachable);
  }

  // Takes the method first, so that the endpoints below need to name no more than path, schema and
  // options. The schema also decides the type of the answer's data.
  const call =
    (method: string) =>
    async <Data>(path: string, schema: z.ZodType<Data>, options: CallOptions) =>
      readAnswer(await send(method, path, options), schema);
  const [get, post, patch] = [call('GET'), call('POST'), call('PATCH')];

  /** Page by page, as many as the limit at once. Whoever has one for each client would miss those beyond the first page. */
  async function getAll<Item extends { id: string }>(
    path: string,
    schema: z.ZodType<Item>,
    query: NonNullable<CallOptions['query']> & { limit: number },
  ): Promise<BackendAnswer<Item[]>> {
    // Keyed by id, so an item that shows up on two pages, because the list shifted in between, is
    // returned once, in its later version.
    const items = new Map<string, Item>();
    for (;;) {
      const { size } = items;
      // The offset is the number of distinct items so far, and is left out for the first page.
      // With a limit of 100 and 250 items, the requests go out with no offset, then 100, then 200;
      // the third brings 50, fewer than the limit, and ends the loop. A backend that ignores the
      // offset sends the same 100 again, the size does not grow, and the loop ends there.
      const answer = await get(path, schema.array(), { query: { ...query, offset: size || undefined } });
      // A failure on a later page discards what was gathered, so that a partial list does not pass
      // for the full one.
      if (answer.kind !== 'data') return answer;
      for (const item of answer.data) items.set(item.id, item);
      // The last page, or a backend that has only one.
      if (answer.data.length < query.limit || items.size === size)
        return { kind: 'data', data: [...items.values()] };
    }
  }

  /** Only the status of a mark is read. */
  async function mark(
    path: string,
    options: CallOptions,
  ): Promise<{ ok: boolean; status: number; body: string }> {
    const response = await send('POST', path, options);
    // A body that cannot be read becomes an empty string, so the status still reaches the caller.
    return { ok: response.ok, status: response.status, body: await response.text().catch(() => '') };
  }

  const dueBy = (now: Date, limit: number) => ({ query: { now: now.toISOString(), limit } });

  return {
    listTasks: (workspaceId: string, page: Page, filters: TaskFilters) =>
      get('/tasks', todoTaskSchema.array(), { query: { workspaceId, ...page, ...filters } }),
    createTask: (body: NewTask) => post('/tasks', todoTaskSchema, { body }),
    suggestTask: (body: NewTask & { heartbeatSessionId?: string }) =>
      post('/tasks/heartbeat', todoTaskSchema, { body }),
    fetchTask: (id: string) => get('/tasks/{id}', todoTaskSchema, { id }),
    patchTask: (id: string, body: TaskPatch) => patch('/tasks/{id}', todoTaskSchema, { id, body }),
    patchTaskRuntime: (id: string, body: TaskRuntimePatch) =>
      patch('/tasks/{id}/runtime', todoTaskSchema, { id, body }),
    prepareTaskExecution: (id: string, body: ExecutionRequest) =>
      post('/tasks/{id}/prepare-execution', preparedTaskExecutionSchema, { id, body }),
    // The entries are left unchecked: the schema asks for no more than an array, and whoever uses
    // them must check their shape.
    listTaskListItems: (workspaceId: string, page: Page) =>
      get('/task-list-items', z.array(z.unknown()), { query: { workspaceId, ...page } }),

    // One call gives either the active or the archived projects. For both, it takes two calls, as
    // in `TaskOperations`.
    listProjects: (workspaceId: string, archived: boolean) =>
      getAll('/projects', taskProjectSchema, { workspaceId, archived, limit: 100 }),
    createProject: (workspaceId: string, input: NewProject) =>
      post('/projects', taskProjectSchema, { body: { workspaceId, ...input } }),
    patchProject: (workspaceId: string, id: string, changes: ProjectPatch) =>
      patch('/projects/{id}', taskProjectSchema, { id, body: { workspaceId, ...changes } }),

    // A single page: labels beyond the limit are missing from the answer without a sign of it.
    listLabels: (limit: number) => get('/labels', taskLabelSchema.array(), { query: { limit } }),
    createLabel: (body: NewTaskLabel) => post('/labels', taskLabelSchema, { body }),
    patchLabel: (id: string, body: TaskLabelPatch) => patch('/labels/{id}', taskLabelSchema, { id, body }),
    // `z.unknown()` accepts whatever data a deletion answers with, as there is no label left to
    // describe.
    deleteLabel: (id: string) => call('DELETE')('/labels/{id}', z.unknown(), { id }),

    listUnreadReviewItems: (workspaceId: string) =>
      getAll('/review-items', reviewItemSchema, { workspaceId, status: 'unread', limit: 50 }),
    createReviewItem: (body: NewReviewItem) => post('/review-items', reviewItemSchema, { body }),
    dismissReviewItem: (workspaceId: string, id: string) =>
      post('/review-items/{id}/dismiss', reviewItemSchema, { id, body: { workspaceId } }),
    // Sends the ids in batches, one after another, and stops at the first that fails; the batches
    // before it stay dismissed. If the maximum were 50, 120 ids would go as 0–49, 50–99 and
    // 100–119, and the third answer is returned because 100 + 50 reaches the end. The check comes
    // after the request, so an empty list still sends one and there is an answer to return.
    async dismissReviewItems(workspaceId: string, ids: string[]): Promise<BackendAnswer<unknown>> {
      for (let start = 0; ; start += MAX_DISMISSED_AT_ONCE) {
        const body = { workspaceId, ids: ids.slice(start, start + MAX_DISMISSED_AT_ONCE) };
        const answer = await post('/review-items/dismiss-bulk', z.unknown(), { body });
        if (answer.kind !== 'data' || start + MAX_DISMISSED_AT_ONCE >= ids.length) return answer;
      }
    },

    listScheduledDispatches: (workspaceId: string, query: { status?: string; limit: number }) =>
      get(SCHEDULED_DISPATCHES, scheduledTaskDispatchSchema.array(), { query: { workspaceId, ...query } }),
    createScheduledDispatch: (body: NewScheduledDispatch) =>
      post(SCHEDULED_DISPATCHES, scheduledTaskDispatchSchema, { body }),
    patchScheduledDispatch: (id: string, body: ScheduledDispatchPatch) =>
      patch(`${SCHEDULED_DISPATCHES}/{id}`, scheduledTaskDispatchSchema, { id, body }),
    cancelScheduledDispatch: (id: string) =>
      post(`${SCHEDULED_DISPATCHES}/{id}/cancel`, scheduledTaskDispatchSchema, { id }),
    listDueScheduledDispatches: (now: Date, limit: number) =>
      get(`${SCHEDULED_DISPATCHES}/due`, dueScheduledDispatchSchema.array(), dueBy(now, limit)),
    prepareScheduledDispatchDelivery: (id: string) =>
      post(`${SCHEDULED_DISPATCHES}/{id}/prepare-delivery`, preparedTaskDeliverySchema, { id }),
    // Goes through `mark`, so an error status is no rejection: the caller has to look at `ok`.
    markScheduledDispatchDispatched: (id: string) =>
      mark(`${SCHEDULED_DISPATCHES}/{id}/mark-dispatched`, { id }),
    markScheduledDispatchFailed: (id: string, failureMessage: string) =>
      mark(`${SCHEDULED_DISPATCHES}/{id}/mark-failed`, { id, body: { failureMessage } }),

    listDueSessionWakes: (now: Date, limit: number) =>
      get(`${WAKES}/due`, sessionWakeSchema.array(), dueBy(now, limit)),
    // Takes the whole wake because its workspace must go along in the query, which the marks of a
    // scheduled dispatch do without.
    markSessionWakeDispatched: ({ id, workspaceId }: SessionWake) =>
      mark(`${WAKES}/{id}/mark-dispatched`, { id, query: { workspaceId } }),
    markSessionWakeFailed: ({ id, workspaceId }: SessionWake, failureMessage: string) =>
      mark(`${WAKES}/{id}/mark-failed`, { id, query: { workspaceId }, body: { failureMessage } }),
  };
}
