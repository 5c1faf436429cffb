/*
 * Fetches the usage statistics when the page mounts and shows the loading frame, an error with a
 * retry, or the two cards. No separate flag tracks this: the page counts as loading for as long as
 * neither stats nor failure is set.
 */
import type { UsageStats } from '@ostral/core/sessions/usage-stats';
import { useCallback, useEffect, useState } from 'react';
import { getUserErrorMessage } from '../../bridge-client/errors';
import { rpc } from '../../bridge-client/requests';
import { ErrorState } from '../../ui/error-state';
import { SettingsSection } from '../../ui/settings/settings-section';
import { SettingsPageFrame } from '../settings-page-frame';
import { TopAppsCard, UsageActivityCard } from './usage-cards';

export function UsagePage() {
  const [stats, setStats] = useState<UsageStats>();
  const [failure, setFailure] = useState<string>();
  // Read once on mount, so a later render cannot shift the days on the chart.
  const [nowMs] = useState(Date.now);

  // Every chat is read for it, which takes seconds when there are thousands.
  const load = useCallback(() => {
    // With the old failure gone and no stats yet, a retry shows the loading state again.
    setFailure(undefined);
    // The fallback text is needed because an empty message is falsy and would leave the page
    // loading without end.
    rpc('session.getUsageStats').then(setStats, (error: unknown) =>
      setFailure(getUserErrorMessage(error) || 'Unknown error'),
    );
  }, []);
  useEffect(load, [load]);

  return (
    <SettingsPageFrame title="Usage" loading={!stats && !failure}>
      {failure && <ErrorState title="Could not load your usage" description={failure} onRetry={load} />}
      {stats && (
        <>
          <SettingsSection title="Activity">
            <UsageActivityCard stats={stats} nowMs={nowMs} />
          </SettingsSection>
          <SettingsSection title="Top apps" description="Most-used integrations across every session">
            <TopAppsCard apps={stats.topApps} />
          </SettingsSection>
        </>
      )}
    </SettingsPageFrame>
  );
}
