import type { Automation, AutomationRun } from '@ostral/core/automations/automation';
import { withoutUndefined } from '@ostral/core/records/without-undefined';
import type { CreateSessionOptions } from '@ostral/core/sessions/create-session-options';
import type { SessionTerminalOutcome } from '../sessions/session-events';
import type { SessionManager } from '../sessions/session-manager';

export type RunSessions = Pick<
  SessionManager,
  'createSession' | 'setSessionSchedule' | 'sendMessage' | 'events' | 'canReachModel'
>;

function formatAutomationSessionName(name: string, startedAt: number): string {
  return `${name} — ${new Date(startedAt).toLocaleString('en-US', { dateStyle: 'medium', timeStyle: 'short' })}`;
}

export function buildRunSessionOptions(automation: Automation, run: AutomationRun): CreateSessionOptions {
  const { id, name, sourceOverrides, model, effort, workingDirectory, labelId } = automation;
  return withoutUndefined({
    name: formatAutomationSessionName(name, run.startedAt),
    sourceOverrides,
    model,
    effort,
    workingDirectory,
    label: labelId,
    triggeredBy: { automationId: id, runId: run.id },
    hidden: true,
  });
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
): Promise<void> {
  const ended = Promise.withResolvers<SessionTerminalOutcome>();
  const stopListening = sessions.events.addSessionTerminalOutcomeListener((outcome) => {
    if (outcome.sessionId === sessionId) ended.resolve(outcome);
  });
  try {
    const { blockedReason } = await sessions.sendMessage(sessionId, text, undefined, undefined, {
      ...(skillSlugs.length > 0 && { skillSlugs }),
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
