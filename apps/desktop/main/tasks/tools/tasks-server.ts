/*
 * Puts together the "tasks" tool server of one chat from the tool factories beside it. The
 * context's kind selects the tools, directly in createToolsOfRole and also inside factories that
 * receive the context. The tools are built through toolsOfEachAgent, which hands in the records of
 * what an agent has seen, and depsOf turns those records into the dependencies that the handlers
 * use.
 */
import { createSdkMcpServer, type SdkTool } from '@ostral/claude-agent-sdk/tools';
import { toolsOfEachAgent } from '@ostral/shared/session-tools/each-agent';
import type { KnownRecords } from '@ostral/shared/session-tools/known-records';
import type { TasksServerContext, ToolServer } from '../../session-runtime/ports';
import { createCurrentTaskFollowUpTools, createTaskFollowUpTools } from './follow-up-tools';
import { createProjectTools } from './project-tools';
import { createCurrentTaskBrowserActionTools, createCurrentTaskInputTools } from './request-tools';
import { createReviewItemTools } from './review-item-tools';
import { createSweepSummaryTool } from './sweep-summary-tool';
import {
  createCreateTaskTools,
  createDismissTaskTool,
  createListTools,
  createUpdateTaskTool,
} from './task-tools';
import type { TaskToolDeps } from './tool-deps';

/**
 * Holds only what a role has beyond the common list. A standalone chat adds nothing here, but it
 * still gets its own create_task from createCreateTaskTools.
 */
function createToolsOfRole(context: TasksServerContext, deps: TaskToolDeps): SdkTool[] {
  switch (context.kind) {
    case 'standalone':
      return [];
    case 'heartbeat':
      return [...createTaskFollowUpTools(context.workspaceId, deps), createSweepSummaryTool(context, deps)];
    case 'taskAttached':
      return [
        ...createCurrentTaskFollowUpTools(context, deps),
        ...createCurrentTaskInputTools(context, deps),
        ...createCurrentTaskBrowserActionTools(context, deps),
      ];
  }
}

function createTools(context: TasksServerContext, deps: TaskToolDeps): SdkTool[] {
  return [
    ...createProjectTools(context, deps),
    ...createListTools(context, deps),
    ...createCreateTaskTools(context, deps),
    createUpdateTaskTool(context, deps),
    ...createReviewItemTools(context.workspaceId, deps),
    ...createToolsOfRole(context, deps),
    createDismissTaskTool(context, deps),
  ];
}

/** The "tasks" tool server of one chat. */
export function createTasksServer(
  context: TasksServerContext,
  depsOf: (known: KnownRecords) => TaskToolDeps,
  known?: KnownRecords,
): ToolServer {
  // The dependencies are made inside the callback, so that a set of tools works with the records
  // it was built for.
  const tools = toolsOfEachAgent((seen) => createTools(context, depsOf(seen)), known);
  return createSdkMcpServer({ name: 'tasks', alwaysLoad: true, tools });
}
