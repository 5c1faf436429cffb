/*
 * Builds the two cards of the usage page from statistics that are passed in. The activity card
 * puts the daily chart above a list of figures, and the apps card lists call counts per app. Both
 * use the same row, which takes text that is already formatted.
 */
import type { AppUsage, UsageStats } from '@ostral/core/sessions/usage-stats';
import { parseISO } from 'date-fns';
import type { ReactNode } from 'react';
import { SettingsRow } from '../../ui/settings/settings-row';
import { SettingsCard } from '../../ui/settings/settings-section';
import { computeSessionsPerDay } from './sessions-per-day';
import { SessionsPerDayChart } from './sessions-per-day-chart';
import { formatCount, formatDay } from './usage-format';

/** Without a value it shows a dash. */
function UsageStatRow({ label, value }: { label: ReactNode; value: string | 0 | null }) {
  // The number 0 and null both give the dash, but the text "0" is truthy and is shown. So a total
  // that went through toLocaleString reads 0, while a streak of 0 days reads as a dash.
  return (
    <SettingsRow label={label} className="py-3">
      <span className="text-muted-foreground text-sm tabular-nums">{value || '—'}</span>
    </SettingsRow>
  );
}

export function UsageActivityCard({ stats, nowMs }: { stats: UsageStats; nowMs: number }) {
  // The busiest day comes as a date key and is read with parseISO, which takes a bare date as
  // local midnight. The Date constructor would take it as UTC and show the day before in zones
  // west of it.
  const { firstSessionAt, longestStreakDays, busiestDay, avgMessagesPerWeek } = stats;
  // Active days is counted from this result and so covers only the days on the chart. The other
  // rows take their figures from stats as they are.
  const days = computeSessionsPerDay(stats.stamps, nowMs);
  return (
    <SettingsCard>
      <SessionsPerDayChart {...days} />
      <UsageStatRow label="Sessions" value={stats.totalSessions.toLocaleString()} />
      <UsageStatRow label="Active days" value={days.activeDays.toLocaleString()} />
      <UsageStatRow
        label="Running since"
        value={firstSessionAt ? formatDay(firstSessionAt, { withYear: true }) : null}
      />
      <UsageStatRow
        label="Longest streak"
        value={longestStreakDays && formatCount(longestStreakDays, 'day')}
      />
      <UsageStatRow
        label="Busiest day"
        value={
          busiestDay &&
          `${formatDay(parseISO(busiestDay.dateKey), { withYear: true })} · ${formatCount(busiestDay.sessionCount, 'session')}`
        }
      />
      <UsageStatRow
        label="Messages sent per week"
        value={avgMessagesPerWeek && formatCount(avgMessagesPerWeek, 'message')}
      />
    </SettingsCard>
  );
}

/**
 * Rows keep the order of apps, as nothing is sorted here. The slug is the React key, so it must be
 * unique. An app without an icon gets a grey square of the same size, which keeps the labels
 * aligned.
 */
export function TopAppsCard({ apps }: { apps: readonly AppUsage[] }) {
  return (
    <SettingsCard>
      {apps.length === 0 && (
        <p className="px-4 py-3.5 text-muted-foreground text-sm">
          Connect an app and use it in a session; your most-used apps will appear here.
        </p>
      )}
      {apps.map(({ slug, label, toolCount, iconDataUrl }) => (
        <UsageStatRow
          key={slug}
          value={formatCount(toolCount, 'call')}
          label={
            <span className="flex items-center gap-2.5">
              {iconDataUrl ? (
                <img src={iconDataUrl} alt="" className="size-5 rounded-sm" />
              ) : (
                <span className="size-5 rounded-sm bg-foreground/10" />
              )}
              {label}
            </span>
          }
        />
      ))}
    </SettingsCard>
  );
}
