import { createOstralContextBlock, type OstralContextBlock } from '@ostral/core/agent/context-block';
import { isSlashCommand } from '@ostral/core/agent/slash-commands';
import {
  type Automation,
  type AutomationRun,
  isNothingNew,
  NOTHING_NEW,
} from '@ostral/core/automations/automation';
import { formatAutomationSchedule } from '@ostral/core/automations/schedule-labels';
import { withoutUndefined } from '@ostral/core/records/without-undefined';
import type { CreateSessionOptions } from '@ostral/core/sessions/create-session-options';
import type { SessionListItem } from '@ostral/core/sessions/session-list-item';
import { quoteName } from '@ostral/core/text/quoted-text';
import { truncate } from '@ostral/core/text/truncate';
import type { SessionTerminalOutcome } from '../sessions/session-events';
import type { SessionManager } from '../sessions/session-manager';

export type RunSessions = Pick<
  SessionManager,
  'createSession' | 'getSessions' | 'setSessionSchedule' | 'sendMessage' | 'events' | 'canReachModel'
>;

/** By the user. A sign-out or the archiving of earlier runs ends a run, too, but nobody meant that it should not be done. */
const STOPPED = 'The agent was stopped before it had finished.';
const ANSWER_START_LENGTH = 200;

function formatTime(time: number): string {
  return new Date(time).toLocaleString('en-US', { dateStyle: 'medium', timeStyle: 'short' });
}

export function buildRunSessionOptions(automation: Automation, run: AutomationRun): CreateSessionOptions {
  const { id, name, sourceOverrides, model, effort, workingDirectory, labelId } = automation;
  return withoutUndefined({
    name: `${name} — ${formatTime(run.startedAt)}`,
    sourceOverrides,
    model,
    effort,
    workingDirectory,
    label: labelId,
    triggeredBy: { automationId: id, runId: run.id },
    hidden: true,
  });
}

/** What the user has stopped is not to be made up for. */
const hasFailed = ({ status, error }: AutomationRun) => status === 'failed' && error !== STOPPED;

const quoteStart = (answer: string) => quoteName(truncate(answer, ANSWER_START_LENGTH));

/** How a run began its answer, and what came of that once the user had joined in. */
function describeAnswers({ triggeredBy, runResult, description }: SessionListItem): string[] {
  const own = triggeredBy ? description : runResult;
  const goingOn =
    description && description !== own
      ? [`the user has gone on in its chat, and was last told ${quoteStart(description)}`]
      : [];
  return [...(own ? [quoteStart(own)] : []), ...goingOn];
}

/** No two scheduled runs are for the same time, and none is for one at which the automation was paused. */
function describeDue({ scheduledFor, dueSince, startedAt }: AutomationRun): string {
  if (!scheduledFor) return `started by hand on ${formatTime(startedAt)}`;
  const since = dueSince ? `, for all that came due after ${formatTime(dueSince)}` : '';
  return `due on ${formatTime(scheduledFor)}${since}`;
}

/**
 * What a run is for, since when the ones before it have failed, what the latest result is, and how to be heard. One that the
 * user only tries would pause a reminder that is to run once, before its day.
 */
export function describeEarlierRuns(
  { id, cron, timezone }: Automation,
  run: AutomationRun,
  history: readonly AutomationRun[],
  sessions: readonly SessionListItem[],
  getFolder: (sessionId: string) => string,
): OstralContextBlock[] {
  const lines = [
    `This is a run of the automation with the id ${id}. What the prompt says of its own automation is about that one, also where another has the name.`,
    run.scheduledFor
      ? `This run was ${describeDue(run)}. Its schedule: ${formatAutomationSchedule(cron, timezone)}. Make up for any time that was missed, where it still matters, and say so.`
      : 'The user has started this run by hand, beside the schedule, which stays as it is: do not pause, change or delete this automation, even where the prompt says so.',
    `The user is notified of your last message by its first words, so begin it with what they need to know. If you were to look for news and there is none, answer "${NOTHING_NEW}" and no more: they are not told of that.`,
  ];
  const completed = history.filter(({ status, isUnderWay }) => status === 'completed' && !isUnderWay);
  const firstFailed = history.findLast(
    (each) => hasFailed(each) && (each.completedAt ?? each.startedAt) > (completed[0]?.startedAt ?? 0),
  );
  if (firstFailed)
    lines.push(
      `A run has failed, and none has brought a result since. It was ${describeDue(firstFailed)}. Make up for all since then, where it still matters, and say so. Part of it may be done, such as an entry or a draft: look what exists before you do any of it again.`,
    );
  const [latest] = completed.flatMap(({ sessionId, startedAt }) => {
    const chat = sessions.find(({ id }) => id === sessionId);
    return chat && !isNothingNew(chat.description) ? { chat, startedAt } : [];
  });
  if (latest)
    lines.push(
      `The latest result is that of ${formatTime(latest.startedAt)}. Here is the folder of its chat, where the user may have corrected files since, and how it began its answer: ${getFolder(latest.chat.id)}: ${describeAnswers(latest.chat).join('; ')}`,
    );
  return [createOstralContextBlock('earlier_runs', lines.join('\n'))];
}

/** A prompt that only asks for a command is sent as that command, which the engine then runs itself. */
export function prepareRunPrompt(prompt: string, knownSkillSlugs: readonly string[]) {
  const text = /^please execute (\/\S*)$/i.exec(prompt.trim())?.[1] ?? prompt;
  const mentioned = new Set(text.match(/(?<=(?:^|\s)\/)[\w-]+/g));
  return { text, skillSlugs: [...mentioned].filter((slug) => knownSkillSlugs.includes(slug)) };
}

/** Whoever is only told "/monthly-report", and has no such workflow, makes up a report. */
export function describeLostWorkflows(
  prompt: string,
  knownSkillSlugs: readonly string[],
): OstralContextBlock[] {
  const named = prompt.match(/(?<=(?:^|\s)\/)[\w-]+(?![\w/:-])/g) ?? [];
  const lost = named.filter(
    (name) => !knownSkillSlugs.includes(name) && !isSlashCommand(`/${name}`, [], false),
  );
  if (lost.length === 0) return [];
  const names = [...new Set(lost)].map((name) => `"/${name}"`).join(', ');
  return [
    createOstralContextBlock(
      'workflows_missing',
      `This workspace has no workflow ${names}. If the prompt means a workflow by that, and no folder or "per month", and it is not among your skills either, the user has renamed or deleted it: use what it has become, where that is plain, or else do nothing in its place, and begin your answer with what is missing.`,
    ),
  ];
}

/** Settles when the agent's turn has ended. Rejects when the prompt was refused, or the turn failed or was stopped. */
export async function runPromptToEnd(
  sessions: RunSessions,
  sessionId: string,
  { text, skillSlugs }: ReturnType<typeof prepareRunPrompt>,
  modelContextBlocks: OstralContextBlock[],
): Promise<void> {
  const ended = Promise.withResolvers<SessionTerminalOutcome>();
  const stopListening = sessions.events.addSessionTerminalOutcomeListener((outcome) => {
    if (outcome.sessionId === sessionId) ended.resolve(outcome);
  });
  try {
    const { blockedReason } = await sessions.sendMessage(sessionId, text, undefined, undefined, {
      ...(skillSlugs.length > 0 && { skillSlugs }),
      modelContextBlocks,
      bypassPreconditions: true,
      unattended: true,
    });
    if (blockedReason) throw new Error(blockedReason);
    const { reason, errorMessage, errorTitle, interruptedBy } = await ended.promise;
    if (reason === 'error') throw new Error(errorMessage ?? errorTitle);
    if (interruptedBy === 'user_stop') throw new Error(STOPPED);
    if (reason === 'interrupted') throw new Error('The agent was interrupted before it had finished.');
  } finally {
    stopListening();
  }
}
