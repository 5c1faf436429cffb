/*
 * Gives agents the tools to schedule, change and cancel one-off follow-ups, in two sets over the
 * same three helpers. One set takes the task's id from the agent and serves work across tasks; the
 * other takes it from the session's context and first checks that a follow-up belongs to that
 * task. Each helper calls the task operations and turns the outcome into a tool result. A full
 * task is answered with its pending follow-ups instead of an error.
 */
import { type SdkTool, tool } from '@ostral/claude-agent-sdk/tools';
import {
  agentMessageSchema,
  MAX_PENDING_SCHEDULED_DISPATCHES_PER_TASK as MAX_PENDING,
  PENDING_LIMIT_REACHED_CODE,
} from '@ostral/core/tasks/scheduled-dispatch';
import { dateTimeSchema, instructionSchema } from '@ostral/core/tasks/task-input';
import { errorResult, jsonResult, type ToolResult } from '@ostral/shared/session-tools/tool-result';
import { z } from 'zod';
import type { TaskOperations } from '../task-operations';
import { refusingTaskId } from './bound-tool';
import type { TaskAttachedContext, TaskToolDeps } from './tool-deps';
import { itemResult, scheduledDispatchToolView } from './tool-views';

const SCHEDULING_GUIDANCE = `A task may have up to ${MAX_PENDING} pending follow-ups. At that limit, update or cancel one instead of creating a duplicate task.

Use this eagerly when the next step waits on an outside event: a reply, an intro response, an approval, a shipment, a meeting, a scheduled account change, a marketplace negotiation, a payment clearing, or another person acting. For a wait that belongs to a task, prefer it to mcp__automations__create_automation. It resumes the task once; it is no recurring automation.`;

/**
 * Turns the outcome of an operation, success or failure, into the tool's answer, so the helpers
 * below needn't tell the two apart.
 */
const followUpResult = itemResult('scheduled_dispatch', scheduledDispatchToolView);

/**
 * The cross-task tool spreads this shape next to its task_id, and the current-task tool uses it
 * alone, so a field added here appears in both.
 */
const scheduleInput = z.object({
  instruction: instructionSchema.describe(
    'What the continuation should check, and what to do whether or not the awaited event happened.',
  ),
  agent_message: agentMessageSchema
    .optional()
    .describe(
      'A concise hand-off note to the continuation: reasoning, state or caveats that are not in the task or the instruction. Never the transcript.',
    ),
  run_at: dateTimeSchema.describe('When the task should resume: ISO 8601, with "Z" or an offset.'),
});

const cancelInput = z.object({
  id: z.uuid().describe('A follow-up id returned by the matching schedule tool.'),
});

/**
 * A field left out arrives as undefined and a cleared note as null, and the two must stay
 * distinct. For example, an id with agent_message null passes on agentMessage null, while
 * instruction and runAt are undefined. Only the note can be null.
 */
const updateInput = cancelInput.extend({
  instruction: instructionSchema.optional().describe('The new instruction, covering both outcomes.'),
  agent_message: agentMessageSchema.nullish().describe('The new hand-off note, or null to clear it.'),
  run_at: dateTimeSchema.optional().describe('The new time of the continuation.'),
});

/** Reaching the limit is no error: the agent is shown what is pending, so that it can change one of those. */
async function schedule(
  operations: TaskOperations,
  { workspaceId, taskId }: { workspaceId: string; taskId: string },
  { instruction, agent_message: agentMessage, run_at: runAt }: z.output<typeof scheduleInput>,
): Promise<ToolResult> {
  const created = await operations.createScheduledDispatch({ taskId, instruction, agentMessage, runAt });
  // Success and every other failure leave here; only the limit code goes on to the list.
  if (created.ok || created.code !== PENDING_LIMIT_REACHED_CODE) return followUpResult(created);
  // When this second read fails, existing is an empty list, so empty there doesn't prove that
  // nothing is pending. The limit is still reported, with the message from the failed creation.
  const pending = await operations.listPendingDispatchesOfTask(workspaceId, taskId);
  return jsonResult({
    type: 'scheduled_dispatch_limit_reached',
    taskId,
    maxPending: MAX_PENDING,
    message: created.message,
    existing: pending.ok ? pending.data.map(scheduledDispatchToolView) : [],
  });
}

async function update(
  operations: TaskOperations,
  workspaceId: string,
  { id, instruction, agent_message: agentMessage, run_at: runAt }: z.output<typeof updateInput>,
): Promise<ToolResult> {
  // The names change from the tools' snake case to the operations' camel case here; null and
  // undefined pass through as they are.
  return followUpResult(
    await operations.updateScheduledDispatch(workspaceId, id, { instruction, agentMessage, runAt }),
  );
}

async function cancel(operations: TaskOperations, workspaceId: string, id: string): Promise<ToolResult> {
  return followUpResult(await operations.cancelScheduledDispatch(workspaceId, id));
}

/** For the heartbeat, which schedules across tasks. */
export function createTaskFollowUpTools(workspaceId: string, { operations }: TaskToolDeps): SdkTool[] {
  // No check of ownership is made here: update and cancel take any follow-up id and hand it on
  // with the workspace id.
  return [
    tool(
      'schedule_task_follow_up',
      `Schedule one future follow-up of an existing task from list_tasks. ${SCHEDULING_GUIDANCE}`,
      {
        task_id: z
          .uuid()
          .describe('An existing task from list_tasks. Create no duplicate just to schedule a follow-up.'),
        ...scheduleInput.shape,
      },
      (args) => schedule(operations, { workspaceId, taskId: args.task_id }, args),
    ),
    tool(
      'update_task_follow_up',
      'Update a pending one-off follow-up when its time, its instruction or its hand-off note changes.',
      updateInput.shape,
      (args) => update(operations, workspaceId, args),
    ),
    tool('cancel_task_follow_up', 'Cancel a pending one-off follow-up.', cancelInput.shape, ({ id }) =>
      cancel(operations, workspaceId, id),
    ),
  ];
}

/**
 * The task comes from the context and never from the arguments. Scheduling needs no more than
 * that, but update and cancel receive a follow-up id from the agent, so both go through ifOwn.
 */
export function createCurrentTaskFollowUpTools(
  context: TaskAttachedContext,
  { operations, taskRunner }: TaskToolDeps,
): SdkTool[] {
  // Takes the change as a function, so that nothing is started until the id has been found among
  // the task's pending follow-ups.
  async function ifOwn(id: string, change: () => Promise<ToolResult>): Promise<ToolResult> {
    const pending = await operations.readPendingDispatchesOfTask(context.workspaceId, context.taskId);
    // A failed read refuses the change, since ownership couldn't be established.
    if (!pending.ok) return errorResult(pending.message);
    if (pending.data.some((followUp) => followUp.id === id)) return change();
    // The same answer covers a follow-up of another task, one that is no longer pending and an id
    // that never existed.
    return errorResult(`${id} is not a pending follow-up of the current task.`);
  }

  return [
    refusingTaskId(
      tool(
        'schedule_current_task_follow_up',
        `Schedule one future follow-up of the task that this session works on; it takes no task id. ${SCHEDULING_GUIDANCE}

When a scheduled check-in is the right next move, schedule it. Do not tell the user that you will check later, ask them to remind you, leave a vague next step, or mark the task complete.`,
        scheduleInput.shape,
        async (args) => {
          // Awaited before scheduling, so if taking up the task rejects, no follow-up is created.
          await taskRunner.takeUp(context);
          return schedule(operations, context, args);
        },
      ),
    ),
    tool(
      'update_current_task_follow_up',
      'Update a pending follow-up of the current task when its time, its instruction or its hand-off note changes.',
      updateInput.shape,
      (args) => ifOwn(args.id, () => update(operations, context.workspaceId, args)),
    ),
    tool(
      'cancel_current_task_follow_up',
      'Cancel a pending follow-up of the current task.',
      cancelInput.shape,
      ({ id }) => ifOwn(id, () => cancel(operations, context.workspaceId, id)),
    ),
  ];
}
