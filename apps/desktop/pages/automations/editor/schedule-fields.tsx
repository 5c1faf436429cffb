/*
 * Renders the schedule controls of an automation form and keeps two versions of the schedule in
 * step: `schedule`, which the controls show, and `cron`, which can say more than they do. The
 * controls report to `patch` in `ScheduleFields`, which merges the change, works out the new cron
 * fields and sends both versions up together. Notes below the controls tell of skipped months, of
 * parts that the controls cannot show and of heavy usage.
 */
import { getAutomationWarnings } from '@ostral/core/automations/cadence-warnings';
import { splitCronFields } from '@ostral/core/automations/cron-schedule';
import {
  formatOrdinal,
  INTERVAL_HOUR_CHOICES,
  isExactScheduleForm,
  type ScheduleForm,
  scheduleFormToCron,
  twoDigits,
  WEEKDAY_NAMES,
} from '@ostral/core/automations/schedule-form';
import { formatAutomationSchedule, formatTimezoneLabel } from '@ostral/core/automations/schedule-labels';
import { type Choice, ChoiceSelect } from '../choice-select';
import { ScheduleWarningAlert } from '../schedule-warning-alert';
import type { FormSectionProps } from './automation-form';

/**
 * Keyed by the `code` of a warning from `getAutomationWarnings`. A new code needs an entry here,
 * or its alert has neither title nor message.
 */
const WARNINGS = {
  frequent: {
    title: 'Consider using Sonnet for this schedule.',
    message:
      'It runs several times a day, and every run counts toward your usage. Once a day is enough for most automations.',
  },
  'high-frequency': {
    title: 'This schedule can burn through monthly usage.',
    message:
      'Running this often may leave too little for your normal work. Choose a longer interval, or use Sonnet if you need this one.',
  },
};

/**
 * Both ends are included: `numbered(1, 12, String)` has a length of 12 and runs from 1 to 12.
 */
function numbered(first: number, last: number, label: (value: number) => string): Choice<number>[] {
  return Array.from({ length: last - first + 1 }, (_, index) => ({
    value: first + index,
    label: label(first + index),
  }));
}

const FREQUENCIES: Choice<ScheduleForm['frequency']>[] = [
  { value: 'interval', label: 'Hourly' },
  { value: 'daily', label: 'Daily' },
  { value: 'weekdays', label: 'Weekdays' },
  { value: 'weekly', label: 'Weekly' },
  { value: 'monthly', label: 'Monthly' },
];
const INTERVALS = INTERVAL_HOUR_CHOICES.map((value) => ({
  value,
  label: value === 1 ? 'Every hour' : `Every ${value} hours`,
}));
/**
 * The value is the position in `WEEKDAY_NAMES`, so the order of those names decides which
 * `dayOfWeek` is set.
 */
const WEEKDAYS = WEEKDAY_NAMES.map((label, value) => ({ value, label }));
const MONTH_DAYS = numbered(1, 31, formatOrdinal);
/**
 * Hours as a 12-hour clock shows them, hence no 0. `ScheduleTimeFields` converts between these and
 * the 0 to 23 of `schedule.hour`.
 */
const HOURS = numbered(1, 12, String);
const MINUTES = numbered(0, 59, twoDigits);
const MINUTES_PAST = numbered(0, 59, (minute) => `:${twoDigits(minute)}`);
/**
 * Each value is the number of hours to add to an hour from 0 to 11.
 */
const HALVES_OF_DAY = [
  { value: 0, label: 'AM' },
  { value: 12, label: 'PM' },
];

interface ControlProps {
  schedule: ScheduleForm;
  /**
   * Takes just the changed fields. A `frequency` among them rebuilds the whole cron.
   */
  patch: (patch: Partial<ScheduleForm>) => void;
}

function ScheduleCadenceField({ schedule, patch }: ControlProps) {
  switch (schedule.frequency) {
    case 'interval':
      return (
        <ChoiceSelect
          label="Interval"
          value={schedule.intervalHours}
          choices={INTERVALS}
          onChange={(intervalHours) => patch({ intervalHours })}
        />
      );
    case 'weekly':
      return (
        <ChoiceSelect
          label="Day of week"
          value={schedule.dayOfWeek}
          choices={WEEKDAYS}
          onChange={(dayOfWeek) => patch({ dayOfWeek })}
        />
      );
    case 'monthly':
      return (
        <ChoiceSelect
          label="Day of month"
          value={schedule.dayOfMonth}
          choices={MONTH_DAYS}
          onChange={(dayOfMonth) => patch({ dayOfMonth })}
        />
      );
    // Daily and weekday schedules need no more than a time.
    default:
      return null;
  }
}

function ScheduleTimeFields({ schedule: { frequency, hour, minute }, patch }: ControlProps) {
  // An interval has no hour of the day, so it offers the minute past the hour alone.
  const isInterval = frequency === 'interval';
  // Kept apart from the shown hour, so that either can change without the other. Hour 0 shows as
  // 12 AM, because `0 % 12` is 0 and falls back to 12, and hour 13 shows as 1 PM. Picking 12 in
  // the PM half gives 0 + 12, which is noon; switching 13 to AM gives 1 + 0.
  const half = hour < 12 ? 0 : 12;
  return (
    <div className="flex items-center gap-1.5">
      {!isInterval && (
        <ChoiceSelect
          label="Hour"
          value={hour % 12 || 12}
          choices={HOURS}
          onChange={(shown) => patch({ hour: (shown % 12) + half })}
        />
      )}
      <span className="text-muted-foreground text-sm">{isInterval ? 'at' : ':'}</span>
      <ChoiceSelect
        label="Minute"
        value={minute}
        choices={isInterval ? MINUTES_PAST : MINUTES}
        onChange={(value) => patch({ minute: value })}
      />
      {!isInterval && (
        <ChoiceSelect
          label="AM or PM"
          value={half}
          choices={HALVES_OF_DAY}
          onChange={(value) => patch({ hour: (hour % 12) + value })}
        />
      )}
    </div>
  );
}

export function ScheduleFields({ form, onChange }: FormSectionProps) {
  const { schedule, cron, timezone } = form;
  // Just the first warning is taken, so at most one alert appears.
  const [warning] = getAutomationWarnings(form);

  /**
   * A schedule can name more than the controls show, such as four months or two days of the week. Each control changes
   * its own field and leaves those as they are. A new frequency is a new schedule.
   */
  function patch(change: Partial<ScheduleForm>) {
    const next = { ...schedule, ...change };
    // Both of these come from the controls' values, before and after the change, and serve to find
    // the fields that the change affects. If `shown` is `0 9 * * 1` and `chosen` is `0 10 * * 1`,
    // only the hour differs, so a stored `0 9 * * 1,4` becomes `0 10 * * 1,4` and keeps its second
    // day.
    const shown = splitCronFields(scheduleFormToCron(schedule));
    const chosen = splitCronFields(scheduleFormToCron(next));
    const kept = splitCronFields(cron).map((field, index) =>
      chosen[index] === shown[index] ? field : chosen[index],
    );
    // Schedule and cron go up in one patch, so the form does not pass through a state in which
    // they disagree.
    onChange({ schedule: next, cron: (change.frequency ? chosen : kept).join(' ') });
  }

  return (
    <fieldset className="flex min-w-0 flex-col gap-2">
      <legend className="mb-1.5 font-medium text-sm">Schedule ({formatTimezoneLabel(timezone)})</legend>
      <div className="flex flex-wrap items-center gap-2">
        <ChoiceSelect
          label="Frequency"
          value={schedule.frequency}
          choices={FREQUENCIES}
          onChange={(frequency) => patch({ frequency })}
        />
        <ScheduleCadenceField schedule={schedule} patch={patch} />
        <ScheduleTimeFields schedule={schedule} patch={patch} />
      </div>
      {schedule.frequency === 'monthly' && schedule.dayOfMonth > 28 && (
        <p className="text-muted-foreground text-xs">
          It does not run in months without a {formatOrdinal(schedule.dayOfMonth)}.
        </p>
      )}
      {!isExactScheduleForm(cron) && (
        <p className="text-muted-foreground text-xs">
          These controls cannot show all of this schedule: {formatAutomationSchedule(cron, timezone)}. The
          rest stays unless you choose another frequency.
        </p>
      )}
      {warning && <ScheduleWarningAlert {...WARNINGS[warning.code]} />}
    </fieldset>
  );
}
