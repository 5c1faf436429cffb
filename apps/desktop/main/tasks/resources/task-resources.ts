/*
 * Builds the handlers of all task resources from one shared set of dependencies, keyed by resource
 * name for the registry. Just `tasks` is wrapped in `requireReadiness`, with 'sessionRuntime' as
 * the requirement and 'run' as the operation named; the others are registered as they are.
 */
import type { TaskResources } from '@ostral/contract/resources/tasks';
import { type ResourceRegistry, requireReadiness } from '../../ipc/routes';
import { createProjectsHandler } from './projects-resource';
import type { TaskResourceDeps } from './resource-deps';
import { createReviewItemsHandler } from './review-items-resource';
import { createScheduledDispatchesHandler } from './scheduled-dispatches-resource';
import { createTaskSweepSummaryHandler } from './sweep-summary-resource';
import { createTaskLabelsHandler } from './task-labels-resource';
import { createTaskListItemsHandler } from './task-list-items-resource';
import { createTasksHandler } from './tasks-resource';

/**
 * The return type asks for every key of `TaskResources`, so a resource added to the contract fails
 * type checking until it has a handler here.
 */
export function createTaskResources(deps: TaskResourceDeps): Pick<ResourceRegistry, keyof TaskResources> {
  return {
    tasks: requireReadiness(createTasksHandler(deps), ['sessionRuntime'], ['run']),
    projects: createProjectsHandler(deps),
    reviewItems: createReviewItemsHandler(deps),
    scheduledDispatches: createScheduledDispatchesHandler(deps),
    taskLabels: createTaskLabelsHandler(deps),
    taskListItems: createTaskListItemsHandler(deps),
    taskSweepSummary: createTaskSweepSummaryHandler(deps),
  };
}
