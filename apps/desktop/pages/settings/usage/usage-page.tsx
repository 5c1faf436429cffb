import type { UsageStats } from '@ostral/core/sessions/usage-stats';
import { useEffect, useState } from 'react';
import { rpc } from '../../bridge-client/requests';
import { SettingsSection } from '../../ui/settings/settings-section';
import { SettingsPageFrame } from '../settings-page-frame';
import { TopAppsCard, UsageActivityCard } from './usage-cards';

const EMPTY_STATS: UsageStats = {
  stamps: [],
  firstSessionAt: null,
  totalSessions: 0,
  userMessages: 0,
  assistantMessages: 0,
  longestStreakDays: 0,
  busiestDay: null,
  avgMessagesPerWeek: 0,
  topApps: [],
};

export function UsagePage() {
  const [stats, setStats] = useState(EMPTY_STATS);
  const [nowMs] = useState(Date.now);

  useEffect(() => {
    rpc('session.getUsageStats').then(setStats, (error: unknown) =>
      console.warn('[Usage] Failed to load:', error),
    );
  }, []);

  return (
    <SettingsPageFrame title="Usage">
      <SettingsSection title="Activity">
        <UsageActivityCard stats={stats} nowMs={nowMs} />
      </SettingsSection>
      <SettingsSection title="Top apps" description="Most-used integrations across every session">
        <TopAppsCard apps={stats.topApps} />
      </SettingsSection>
    </SettingsPageFrame>
  );
}
