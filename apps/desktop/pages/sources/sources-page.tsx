/*
 * Lays out the app list beside the page of the selected app, or beside a guide or message when
 * none is selected. The route decides the selection, while the search text is state of this page
 * and goes down to the list. One set of connect actions serves both the list and the detail page,
 * so both see the same attempts.
 */
import { ChevronLeft, Plug } from 'lucide-react';
import { useState } from 'react';
import { navigate, useLocation } from '../routes/navigation';
import type { RouteScreenProps } from '../routes/route-screen-props';
import { useIntegrations, useIsOffered } from '../stores/data/data-hooks';
import { useActiveWorkspaceId } from '../stores/workspace/workspace-state';
import { Button } from '../ui/button';
import { ClearableSearchInput } from '../ui/clearable-search-input';
import { EmptyMessage } from '../ui/empty-state';
import { ListPage, ListPageHead } from '../ui/list-page';
import { PageHeader } from '../ui/page-header';
import { ScrollPane } from '../ui/scroll-pane';
import { AddAppGuide } from './add-app-guide';
import { SourcePage } from './detail/source-page';
import { SourceList } from './list/source-list';
import { useIntegrationConnect } from './use-integration-connect';

/**
 * Shows the guide for adding an app only once the list has loaded and no catalogue is offered.
 * `isFirst` is true when that list is empty.
 */
function NoSelection() {
  const { data, loaded, error } = useIntegrations();
  const hasCatalog = useIsOffered('appCatalog');
  // Where there is no app yet, the list has nothing but the error, and that comes first.
  if (loaded && !hasCatalog && (!error || data.length > 0))
    return <AddAppGuide isFirst={data.length === 0} />;
  // Also what the user sees while the list is loading.
  return <EmptyMessage icon={<Plug />} title="No connected app selected" />;
}

export function SourcesPage({ match }: RouteScreenProps<'sources' | 'source'>) {
  const workspaceId = useActiveWorkspaceId();
  // Where the user came from. It decides whether the way back to the dashboard is shown, and is
  // handed on when an app is opened.
  const origin = useLocation((location) => location.origin);
  const actions = useIntegrationConnect(workspaceId);
  const [query, setQuery] = useState('');
  const selectedKey = match.kind === 'source' ? match.sourceSlug : null;
  // Opening an app keeps the way back.
  const onIntegrationClick = (sourceSlug: string) => navigate({ kind: 'source', sourceSlug }, origin);

  // In the list's actions `onIntegrationClick` comes after the spread, so it replaces the hook's
  // own version, which navigates without the origin.
  return (
    <ListPage
      list={
        <>
          <ListPageHead>
            {origin.fromKind === 'dashboard' && (
              <Button
                variant="ghost"
                size="xs"
                className="self-start"
                onClick={() => navigate({ kind: 'home', view: 'dashboard' })}
              >
                <ChevronLeft />
                Dashboard
              </Button>
            )}
            <ClearableSearchInput placeholder="Search apps..." value={query} onValueChange={setQuery} />
          </ListPageHead>
          <ScrollPane containedWidth className="flex-1">
            <SourceList
              query={query}
              selectedKey={selectedKey}
              actions={{ ...actions, onIntegrationClick }}
            />
          </ScrollPane>
        </>
      }
    >
      {selectedKey && workspaceId ? (
        <SourcePage
          sourceKey={selectedKey}
          workspaceId={workspaceId}
          onConnect={actions.onConnectIntegration}
        />
      ) : (
        <>
          <PageHeader title="Connected Apps" />
          <NoSelection />
        </>
      )}
    </ListPage>
  );
}
