import type { Automation, AutomationRun } from '@ostral/core/automations/automation';
import { getAutomationWarnings } from '@ostral/core/automations/cadence-warnings';
import { resolveAutomationTimezone, toAutomationNextRunIsos } from '@ostral/core/automations/cron-schedule';
import { formatAutomationSchedule, getScheduleProblem } from '@ostral/core/automations/schedule-labels';
import { jsonResult, type ToolResult } from '@ostral/shared/session-tools/tool-result';
import { NOT_SAVED_MESSAGE } from './tool-descriptions';

/** A proposal for a new automation has no id yet. */
type Proposal = Omit<Automation, 'id'> & { id?: string };

export function toToolView({ id, name, prompt, cron, timezone, enabled, model, effort, labelId }: Proposal) {
  return {
    id,
    name,
    prompt,
    cron,
    timezone: resolveAutomationTimezone(timezone),
    enabled,
    model,
    effort,
    labelId,
  };
}

/** What the agent is shown of a deleted one, by itself or by the user. */
export const DELETED = { type: 'automation_deleted' };

/** One that cannot be read spoils neither a list nor the answer to a change that is already saved. */
function putScheduleIntoWords({ cron, timezone }: Proposal) {
  const scheduleProblem = getScheduleProblem(cron, timezone);
  return scheduleProblem
    ? { humanSchedule: 'Never runs', scheduleProblem }
    : { humanSchedule: formatAutomationSchedule(cron, timezone) };
}

function describeSchedule(proposal: Proposal) {
  const words = putScheduleIntoWords(proposal);
  if (!proposal.enabled || words.scheduleProblem) return { ...words, nextRuns: [] };
  return {
    ...words,
    nextRuns: toAutomationNextRunIsos(proposal.cron, proposal.timezone),
    // Who asks for a reminder in a chat reads no other page about it.
    condition:
      'It runs only while Ostral is open and the computer is awake. A run that was missed is made up for afterwards. Tell the user, unless they know.',
  };
}

export function automationResult(automation: Automation, note?: string): ToolResult {
  return jsonResult({
    type: 'automation',
    automation: toToolView(automation),
    ...describeSchedule(automation),
    warning: getAutomationWarnings(automation)[0]?.message,
    note,
  });
}

/** The answer to a schedule that the user has to confirm first; nothing for one that may be saved at once. */
export function confirmationResult(action: 'create' | 'update', proposal: Proposal): ToolResult | undefined {
  const [warning] = getAutomationWarnings(proposal);
  return (
    warning &&
    jsonResult({
      type: 'automation_schedule_confirmation_required',
      action,
      message: NOT_SAVED_MESSAGE,
      warning,
      proposedAutomation: toToolView(proposal),
      ...describeSchedule(proposal),
    })
  );
}

/** A run is stored as completed once it has its session, in which the agent may still be at work. */
function describeRun({ status, isUnderWay, startedAt, completedAt = startedAt }: AutomationRun) {
  const at = (time: number) => new Date(time).toISOString();
  return isUnderWay ? { status: 'running', at: at(startedAt) } : { status, at: at(completedAt) };
}

export function toListEntry(automation: Automation, lastRun: AutomationRun | undefined) {
  return {
    automation: toToolView(automation),
    // The same prompt can run in the folders of two clients.
    workingDirectory: automation.workingDirectory,
    ...putScheduleIntoWords(automation),
    lastRun: lastRun ? describeRun(lastRun) : null,
  };
}
