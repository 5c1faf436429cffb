/*
 * Shows when an automation runs: its schedule in words, the next run times and at most one
 * warning. The schedule is checked first, and a problem replaces the whole section with an alert
 * before the cron text is put into words or dates. For a disabled automation, the next runs and
 * the note on when it runs are left out.
 */
import type { Automation } from '@ostral/core/automations/automation';
import { getAutomationWarnings } from '@ostral/core/automations/cadence-warnings';
import { getNextAutomationRunDates } from '@ostral/core/automations/cron-schedule';
import { formatAutomationSchedule, getScheduleProblem } from '@ostral/core/automations/schedule-labels';
import { SettingsRow } from '../../ui/settings/settings-row';
import { SettingsCard, SettingsSection } from '../../ui/settings/settings-section';
import { useNow } from '../../ui/use-now';
import { ScheduleWarningAlert } from '../schedule-warning-alert';
import { formatRunTime } from './run-time';

/**
 * Indexed by the code of a warning, so each code needs a title here.
 */
const WARNING_TITLES = { frequent: 'Frequent schedule', 'high-frequency': 'High-frequency schedule' };

/** These values are long, so they wrap where a row's control would not. */
const WRAPPING_ROW = '[&>:first-child]:flex-none [&>:last-child]:shrink @sm/rows:[&>:last-child]:text-right';

export function AutomationScheduleSection({ automation }: { automation: Automation }) {
  const { cron, timezone, enabled } = automation;
  // Redrawn every minute, so that a slot which has passed leaves the list.
  useNow();
  // The early return has to stay below useNow. React needs the same hooks in each render, and an
  // edit can make an unreadable schedule readable while this is mounted.
  const problem = getScheduleProblem(cron, timezone);
  if (problem)
    return (
      <SettingsSection title="Schedule">
        <ScheduleWarningAlert
          title="This schedule cannot be read, so the automation never runs."
          message={`Press Edit to choose another one. (${problem})`}
        />
      </SettingsSection>
    );

  // Only the first warning is shown, so the order in which they are returned decides which one. An
  // empty list leaves this undefined, and no alert is drawn.
  const [warning] = getAutomationWarnings(automation);
  // The next runs are keyed by their timestamps, so no two may fall on the same instant. The
  // dateTime attribute carries that instant in UTC, while the text may be in the automation's
  // zone.
  return (
    <SettingsSection
      title="Schedule"
      // Whoever closes the window in the evening finds nothing done in the morning.
      description={
        enabled &&
        'Runs only while Ostral is open and the computer is awake. A run that was missed is made up for afterwards.'
      }
    >
      <SettingsCard>
        <SettingsRow label="Frequency" className={WRAPPING_ROW}>
          <span className="text-muted-foreground text-sm">{formatAutomationSchedule(cron, timezone)}</span>
        </SettingsRow>
        {enabled && (
          <SettingsRow label="Next runs" className={WRAPPING_ROW}>
            <span className="flex flex-wrap gap-1.5 @sm/rows:justify-end">
              {getNextAutomationRunDates(cron, timezone).map((date) => (
                <time
                  key={date.getTime()}
                  dateTime={date.toISOString()}
                  className="rounded-full bg-foreground/5 px-2 py-0.5 text-xs"
                >
                  {formatRunTime(date, timezone)}
                </time>
              ))}
            </span>
          </SettingsRow>
        )}
      </SettingsCard>
      {warning && <ScheduleWarningAlert title={WARNING_TITLES[warning.code]} message={warning.message} />}
    </SettingsSection>
  );
}
