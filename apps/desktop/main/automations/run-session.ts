import { existsSync } from 'node:fs';
import { createOstralContextBlock, type OstralContextBlock } from '@ostral/core/agent/context-block';
import type { Automation, AutomationRun } from '@ostral/core/automations/automation';
import { formatAutomationSchedule } from '@ostral/core/automations/schedule-labels';
import { withoutUndefined } from '@ostral/core/records/without-undefined';
import type { CreateSessionOptions } from '@ostral/core/sessions/create-session-options';
import { getSessionPath } from '@ostral/shared/sessions/session-paths';
import type { SessionTerminalOutcome } from '../sessions/session-events';
import type { SessionManager } from '../sessions/session-manager';

export type RunSessions = Pick<
  SessionManager,
  'createSession' | 'setSessionSchedule' | 'sendMessage' | 'events' | 'canReachModel'
>;

/** Of a monthly automation, a year. */
const MAX_EARLIER_RUNS = 12;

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

/**
 * When a run was due, and which earlier ones have a result. One run makes up for all that were missed, whose agent would
 * not know of the others, nor where to find what it is to compare. One that the user only tries would pause a reminder that
 * is to run once, before its day.
 */
export function describeEarlierRuns(
  workspaceRootPath: string,
  { cron, timezone, sessionRetentionCount }: Automation,
  { scheduledFor }: AutomationRun,
  history: readonly AutomationRun[],
): OstralContextBlock[] {
  const results = history
    .flatMap(({ status, isUnderWay, startedAt, sessionId }) =>
      status === 'completed' && !isUnderWay && sessionId ? { startedAt, sessionId } : [],
    )
    // The others may be deleted while this run is at work.
    .slice(0, Math.min(sessionRetentionCount ?? MAX_EARLIER_RUNS, MAX_EARLIER_RUNS))
    .map(({ startedAt, sessionId }) => {
      const folder = getSessionPath(workspaceRootPath, sessionId);
      return `- ${formatTime(startedAt)}: ${existsSync(folder) ? folder : 'deleted'}`;
    });
  const lines = [
    scheduledFor
      ? `This run was due on ${formatTime(scheduledFor)}. Its schedule: ${formatAutomationSchedule(cron, timezone)}.`
      : 'The user has started this run by hand, beside the schedule, which stays as it is: do not pause, change or delete this automation, even where the prompt says so.',
  ];
  if (results.length > 0)
    lines.push(
      'Earlier runs with a result, the latest first, and the folders of their chats, where the user may have corrected files since:',
      ...results,
      'Any other run that was due after the latest of these has failed or was missed, unless the user had paused the automation. Make up for it where it still matters, and say so.',
    );
  return [createOstralContextBlock('earlier_runs', lines.join('\n'))];
}

/** A prompt that only asks for a command is sent as that command, which the engine then runs itself. */
export function prepareRunPrompt(prompt: string, knownSkillSlugs: readonly string[]) {
  const text = /^please execute (\/\S*)$/i.exec(prompt.trim())?.[1] ?? prompt;
  const mentioned = new Set(text.match(/(?<=(?:^|\s)\/)[\w-]+/g));
  return { text, skillSlugs: [...mentioned].filter((slug) => knownSkillSlugs.includes(slug)) };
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
    const { reason, errorMessage, errorTitle } = await ended.promise;
    if (reason === 'error') throw new Error(errorMessage ?? errorTitle);
    if (reason === 'interrupted') throw new Error('The agent was stopped before it had finished.');
  } finally {
    stopListening();
  }
}
