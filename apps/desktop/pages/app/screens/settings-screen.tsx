/*
 * Keeps the route as the only record of which settings page is selected: choosing one in the
 * navigator navigates, and the new match comes back as a prop. The Suspense encloses the page
 * alone, so the navigator stays visible while the code of a page loads.
 */
import type { WindowRouteMatch } from '@ostral/contract/routes/window-route';
import { Suspense } from 'react';
import { navigate } from '../../routes/navigation';
import { SettingsNavigator } from '../../settings/settings-navigator';
import { EmptyMessage } from '../../ui/empty-state';
import { PageColumn } from '../../ui/page-column';
import { PageHeader, StoplightContext } from '../../ui/page-header';
import { SETTINGS_PAGE_COMPONENTS } from './settings-page-table';

/** The list of settings pages beside the routed one. A route that names no page shows General. */
export function SettingsScreen({
  match,
}: {
  match: Extract<WindowRouteMatch, { kind: 'settings' | 'settings-subpage' }>;
}) {
  const selected = match.kind === 'settings' ? 'app' : match.subpage;
  // The table is partial, so a subpage without an entry gives undefined here, and the message
  // about an unavailable page is drawn instead.
  const Page = SETTINGS_PAGE_COMPONENTS[selected];
  return (
    <div className="@container/settings flex min-h-0 flex-1">
      <PageColumn
        variant="shrink"
        className="titlebar-no-drag w-80 max-w-[32%] border-r @max-2xl/settings:w-16 @max-2xl/settings:[&_h1]:sr-only"
      >
        <PageHeader title="Settings" />
        <SettingsNavigator
          selectedSubpage={selected}
          onSelectSubpage={(subpage) => navigate({ kind: 'settings-subpage', subpage })}
        />
      </PageColumn>
      <StoplightContext value={false}>
        <Suspense>{Page ? <Page /> : <EmptyMessage title="This page is not available" />}</Suspense>
      </StoplightContext>
    </div>
  );
}
