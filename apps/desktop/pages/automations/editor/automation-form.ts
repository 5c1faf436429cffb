import {
  type Automation,
  DEFAULT_AUTOMATION_MODEL,
  DEFAULT_AUTOMATION_SESSION_RETENTION_COUNT,
} from '@ostral/core/automations/automation';
import type { CreateAutomationInput, UpdateAutomationInput } from '@ostral/core/automations/automation-input';
import { getSystemTimezone, resolveAutomationTimezone } from '@ostral/core/automations/cron-schedule';
import { isValidAutomationTimezone } from '@ostral/core/automations/cron-validation';
import {
  cronToScheduleForm,
  defaultScheduleForm,
  type ScheduleForm,
  scheduleFormToCron,
} from '@ostral/core/automations/schedule-form';
import { getScheduleProblem } from '@ostral/core/automations/schedule-labels';
import type { EffortLevel } from '@ostral/core/models/effort';
import { withoutUndefined } from '@ostral/core/records/without-undefined';

const SUGGESTED_ICONS = [
  'clock',
  'zap',
  'calendar',
  'bell',
  'inbox',
  'list-checks',
  'newspaper',
  'target',
  'rocket',
  'sparkles',
];

/** A null setting is cleared, so that its default applies. */
export interface AutomationFormState {
  name: string;
  prompt: string;
  icon: string;
  schedule: ScheduleForm;
  /** What is stored. The controls may be unable to show all of it. */
  cron: string;
  timezone: string;
  enabled: boolean;
  model: string | null;
  effort: EffortLevel | null;
  workingDirectory: string | null;
  labelId: string | null;
  sessionRetentionCount: number | null;
}

export interface FormSectionProps {
  form: AutomationFormState;
  onChange: (patch: Partial<AutomationFormState>) => void;
}

export function initialFormState(
  automation: Automation | undefined,
  usedIcons: readonly string[],
): AutomationFormState {
  const icon = automation?.icon ?? SUGGESTED_ICONS.find((name) => !usedIcons.includes(name)) ?? 'clock';
  if (!automation) {
    const schedule = defaultScheduleForm();
    return {
      name: '',
      prompt: '',
      icon,
      schedule,
      cron: scheduleFormToCron(schedule),
      timezone: getSystemTimezone(),
      enabled: true,
      model: DEFAULT_AUTOMATION_MODEL,
      effort: null,
      workingDirectory: null,
      labelId: null,
      sessionRetentionCount: DEFAULT_AUTOMATION_SESSION_RETENTION_COUNT,
    };
  }
  const schedule = cronToScheduleForm(automation.cron);
  const timezone = resolveAutomationTimezone(automation.timezone);
  return {
    name: automation.name,
    prompt: automation.prompt,
    icon,
    schedule,
    // A schedule that cannot be read is replaced by what the controls show.
    cron: getScheduleProblem(automation.cron) ? scheduleFormToCron(schedule) : automation.cron,
    timezone: isValidAutomationTimezone(timezone) ? timezone : getSystemTimezone(),
    enabled: automation.enabled,
    model: automation.model ?? null,
    effort: automation.effort ?? null,
    workingDirectory: automation.workingDirectory ?? null,
    labelId: automation.labelId ?? null,
    sessionRetentionCount: automation.sessionRetentionCount ?? null,
  };
}

export function buildAutomationInput({
  schedule: _controls,
  ...input
}: AutomationFormState): CreateAutomationInput {
  return input;
}

/**
 * What the user has changed in the editor. A schedule that the controls could not show counts as changed. It is saved with
 * the zone that the editor names.
 */
export function changesToAutomation(
  automation: Automation,
  input: CreateAutomationInput,
): UpdateAutomationInput {
  const { cron, timezone } = automation;
  const shown = {
    ...buildAutomationInput(initialFormState(automation, [])),
    ...withoutUndefined({ cron, timezone }),
  };
  const before = new Map<string, unknown>(Object.entries(shown));
  const changes: UpdateAutomationInput = Object.fromEntries(
    Object.entries(input).filter(([field, value]) => value !== before.get(field)),
  );
  return changes.cron ? { ...changes, timezone: input.timezone } : changes;
}

/** Somebody else has changed the automation: the form shows that, and what the user has entered stands. */
export function followAutomation(
  form: AutomationFormState,
  before: Automation,
  after: Automation,
): AutomationFormState {
  const entered = changesToAutomation(before, buildAutomationInput(form));
  const current = initialFormState(after, []);
  return { ...current, ...entered, schedule: entered.cron ? form.schedule : current.schedule };
}
