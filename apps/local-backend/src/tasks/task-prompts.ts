/*
 * Turns a task into what is needed to run it: the session to use, the text shown as the user's
 * message, and context blocks for the agent. Starting, retrying and following up each have a
 * prepare function that picks a brief and builds on the same helpers. Nothing is stored or sent
 * here; the result is plain data for the caller.
 */
import { OSTRAL_CONTEXT_BLOCK_LIMITS, truncateContextContent } from '@ostral/core/agent/context-block';
import { parseDueTime } from '@ostral/core/tasks/due-time';
import type { NewSessionCommand, PreparedTaskDelivery } from '@ostral/core/tasks/prepared-delivery';
import type { ScheduledTaskDispatch } from '@ostral/core/tasks/scheduled-dispatch';
import type { TodoTask } from '@ostral/core/tasks/task';
import { onOneLine, withoutSpecialTags } from '@ostral/core/text/quoted-text';
import { timeForAgent } from '@ostral/core/text/time-for-agent';

const TEMPLATE_VERSION = 1;

const START_BRIEF =
  'The user has started this task. Work out what finishing it takes, do all that is safe to do now, and ask only for what you cannot find or decide yourself.';

const RETRY_BRIEF =
  'The user has restarted this task. An earlier attempt, which you cannot see, may have done part of the work: check what exists before you send or create anything again.';

const FOLLOW_UP_BRIEF =
  'A follow-up that was scheduled for this task is due, and the user is probably not watching. Carry out its instruction. The computer may have been off when it was due: where it comes too late, say so instead. If what it waits for has not happened yet, schedule the next check.';

const REVISION_BRIEF =
  "The user gave this instruction for the new attempt. Where it differs from the task's description, the instruction holds.";

/**
 * Maps a section's heading to its text, in the order in which they are printed. Sections with no
 * text are left out, heading included.
 */
type Sections = Record<string, string | null | undefined>;

/** Tagged with its kind, by which the agent's system prompt refers to it. */
function block(kind: 'task_start' | 'task_contract_revision', brief: string, sections: Sections) {
  const filled = Object.entries(sections).flatMap(([title, text]) =>
    text ? `## ${title}\n${withoutSpecialTags(text)}` : [],
  );
  const tagged = (text: string) => `<${kind}>\n${text}\n</${kind}>`;
  // The tags count towards the limit, so their length is taken off before the text is cut. For
  // task_start they take 27 characters with their line breaks. Cutting only the inside keeps the
  // closing tag whole.
  const room = OSTRAL_CONTEXT_BLOCK_LIMITS[kind] - tagged('').length;
  return {
    kind,
    content: tagged(truncateContextContent([brief, ...filled].join('\n\n'), room)),
    scope: 'turn',
  };
}

/** The description comes last, so it is what gets cut when the block is over its limit. */
function taskBlock(task: TodoTask, brief: string, request: Sections = {}) {
  const { scheduledAt } = task;
  // The sections of the request stand before the rationale and the description, so a long
  // description cannot push out a follow-up's instruction. Without a planned time, its section is
  // empty and is dropped.
  return block('task_start', brief, {
    Task: `${onOneLine(task.title)}\nTask id: ${task.id}`,
    Added: timeForAgent(task.createdAt),
    'Planned for': scheduledAt && timeForAgent(parseDueTime(scheduledAt) ?? scheduledAt),
    ...request,
    'Why it matters': task.rationale,
    Description: task.description,
  });
}

/** Hidden, because the user meets the session inside the task's row. */
function newSession({ id, workspaceId, title, projectId }: TodoTask): NewSessionCommand {
  // The task is not touched here. Its move to 'in_progress' travels with the command, as a patch
  // meant for after the session has been created.
  return {
    kind: 'create',
    workspaceId,
    name: title,
    hidden: true,
    projectId,
    todoTaskId: id,
    taskRuntimePatchAfterCreate: { taskId: id, status: 'in_progress' },
  };
}

function prepared(kind: string, delivery: PreparedTaskDelivery['delivery']): PreparedTaskDelivery {
  return { delivery, prompt: { kind, templateVersion: TEMPLATE_VERSION } };
}

/** The lead-in also keeps a title such as "/clear" from being run as a command. */
function message(leadIn: string, task: TodoTask, instruction: string | undefined): string {
  // A missing or empty instruction is filtered out, so only the first line remains, without
  // trailing blank lines.
  return [`${leadIn}: ${onOneLine(task.title)}`, instruction].filter(Boolean).join('\n\n');
}

export function prepareStart(task: TodoTask, instruction?: string): PreparedTaskDelivery {
  return prepared('task_start', {
    session: newSession(task),
    humanText: message('Work on this task', task, instruction),
    contextBlocks: [taskBlock(task, START_BRIEF)],
  });
}

export function prepareRetry(task: TodoTask, instruction?: string): PreparedTaskDelivery {
  // The instruction also gets a block of its own, with its own limit, so the length of the task's
  // description does not affect it.
  const revision = instruction
    ? [block('task_contract_revision', REVISION_BRIEF, { Instruction: instruction })]
    : [];
  return prepared('task_retry', {
    session: newSession(task),
    humanText: message('Try this task again', task, instruction),
    contextBlocks: [taskBlock(task, RETRY_BRIEF), ...revision],
  });
}

export function prepareFollowUp(task: TodoTask, followUp: ScheduledTaskDispatch): PreparedTaskDelivery {
  // A follow-up continues in the task's session, and asks for a new one only if the task was never
  // given any.
  return prepared('task_follow_up', {
    session: task.sessionId ? { kind: 'existing', sessionId: task.sessionId } : newSession(task),
    humanText: `Scheduled follow-up: ${followUp.instruction}`,
    contextBlocks: [
      taskBlock(task, FOLLOW_UP_BRIEF, {
        'Note from the agent that scheduled it': followUp.agentMessage,
        'Follow-up instruction': followUp.instruction,
        'Was due': timeForAgent(followUp.runAt),
      }),
    ],
  });
}
