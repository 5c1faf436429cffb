/*
 * Builds the task services and their resources for tests on top of a started session manager, and
 * hands back both with short helpers. Requests of the task services pass through a wrapper that
 * can fail one of them on demand, and invalidations are collected in an array instead of reaching
 * a window. The helpers call the resources as a window would, so a test takes the same path as the
 * interface.
 */
import type { KnownRecords } from '@ostral/shared/session-tools/known-records';
import { dataOf } from '@ostral/testkit/response-data';
import { connectToolServer } from '@ostral/testkit/tool-client';
import { vi } from 'vitest';
import type { BackendFetch } from '../backend/backend-fetch';
import { Lifecycle } from '../bootstrap/lifecycle';
import { createTaskServices } from '../bootstrap/services/tasks';
import { WINDOW_WEB_CONTENTS_ID_PARAM } from '../ipc/handlers';
import type { TasksServerContext } from '../session-runtime/ports';
import { startSessionManager } from '../sessions/session-manager.fixture';
import type { SessionServices } from '../sessions/session-services';
import { createTaskResources } from './resources/task-resources';

/**
 * The window id is spread last, so params can't replace it.
 */
export const fromWindow = (params: object = {}) => ({ ...params, [WINDOW_WEB_CONTENTS_ID_PARAM]: 1 });

/** The task system, with its gate on, over a real session manager and the real local backend. */
export async function startTasks(overrides?: Partial<SessionServices>) {
  // Set before anything is started, so that code reading the variable during startup already sees
  // it.
  vi.stubEnv('OSTRAL_TASKS_ALPHA', '1');
  const app = await startSessionManager(overrides);
  const workspaceId = app.workspace.id;
  // Grows in call order and keeps duplicates, so a test can check how often a resource was
  // announced.
  const invalidated: string[] = [];
  const broadcastInvalidation = (resource: string) => void invalidated.push(resource);

  // Shared by the wrapper below and failOnce; undefined means that every request goes through.
  let failingPath: RegExp | undefined;
  const backendFetch: BackendFetch = async (path, init) => {
    if (!failingPath?.test(path)) return app.backendFetch(path, init);
    // Disarmed before answering, so a retry succeeds. After failOnce(/tasks/), a request for
    // /projects passes and leaves it armed, the first one for /tasks gets the 500, and the second
    // reaches the backend.
    failingPath = undefined;
    return new Response('Out of order', { status: 500 });
  };
  const services = createTaskServices({
    backendFetch,
    broadcastInvalidation,
    sessionManager: app.manager,
    lifecycle: new Lifecycle(),
  });
  const resources = createTaskResources({
    ...services,
    broadcastInvalidation,
    workspaceContextController: { ensureWindowHasWorkspace: () => ({ workspaceId }) },
  });
  const listTasks = async (filters?: object) => dataOf(await resources.tasks.list(fromWindow(filters)));

  return {
    ...app,
    ...services,
    resources,
    workspaceId,
    invalidated,
    listTasks,
    // Fetches the list anew on each call, so it shows the current state, and gives undefined when
    // the unfiltered list lacks the id.
    taskOf: async (id: string) => (await listTasks()).find((task) => task.id === id),
    addTask: async (title: string, fields?: object) =>
      dataOf(await resources.tasks.create(fromWindow({ title, ...fields }))),
    run: (command: object) => resources.tasks.run(fromWindow(command)),
    toolsFor: (context: TasksServerContext, known?: KnownRecords) =>
      connectToolServer(services.tasksService.createMcpServer(context, known)),
    /** The next request for such a path is answered 500. */
    failOnce(path: RegExp): void {
      // A second call before a match replaces the first pattern; they don't add up.
      failingPath = path;
    },
  };
}
