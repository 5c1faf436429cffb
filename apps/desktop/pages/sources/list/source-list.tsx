/*
 * Shows the searchable list of apps in two groups, those connected and those available. The
 * integrations are filtered by the query, split into groups and turned into rows, whose clicks go
 * to the actions supplied by the parent. The loading note, the error and the groups have separate
 * conditions, so rows that are already known stay visible beside an error. A row for requesting a
 * connector closes the list if such a link is configured.
 */
import { searchCatalog } from '@ostral/core/integrations/search-catalog';
import { Plus } from 'lucide-react';
import type { ReactNode } from 'react';
import { productLinks, useOpenProductLink } from '../../platform/product-links';
import { useFreshIntegrations } from '../../stores/data/data-hooks';
import { Button } from '../../ui/button';
import { ErrorState } from '../../ui/error-state';
import { LoadingIndicator } from '../../ui/loading-indicator';
import { Separator } from '../../ui/separator';
import type { useIntegrationConnect } from '../use-integration-connect';
import { AvailableSourceRow } from './available-source-row';
import { groupSources } from './source-groups';
import { SourceListRow } from './source-list-row';

interface SourceListProps {
  query: string;
  /**
   * A display slug, compared with each entry's key, so one account is highlighted and not all
   * accounts of its app.
   */
  selectedKey: string | null;
  /**
   * The result of the connect hook, which the parent calls. Both groups share its connect action:
   * a connected row passes an account id to renew, an available row passes only the app's id.
   */
  actions: ReturnType<typeof useIntegrationConnect>;
}

/**
 * The label turns the section into a named region, so assistive technology can tell the two groups
 * apart.
 */
function SourceGroup({ title, children }: { title: string; children: ReactNode }) {
  return (
    <section aria-label={title}>
      <h2 className="px-2 pt-1 pb-1.5 font-medium text-muted-foreground text-xs">{title}</h2>
      <ul className="flex flex-col gap-px">{children}</ul>
    </section>
  );
}

/**
 * A component of its own, so its hook runs only when there is a link to open.
 */
function RequestConnectorRow() {
  const openForm = useOpenProductLink('connectorRequest', 'The connector request form');
  return (
    <div className="flex items-center gap-2.5 px-2 py-1.5 text-muted-foreground">
      <span className="grid size-8 place-items-center rounded-lg border border-dashed">
        <Plus className="size-3.5" />
      </span>
      <span className="flex-1">Request a connector</span>
      <Button variant="ghost" size="xs" onClick={openForm}>
        Request
      </Button>
    </div>
  );
}

export function SourceList({ query, selectedKey, actions }: SourceListProps) {
  const { data, loaded, error, refetch } = useFreshIntegrations();
  // Searching comes before grouping, so the query narrows both groups alike. An app with two
  // accounts and room for more gives two connected entries and one available one, three rows in
  // total.
  const { connected, available } = groupSources(searchCatalog(data, query));
  // Also true when the query matches nothing. The loading note therefore checks the loaded flag as
  // well, or a search without results would look like a load that never ends.
  const isEmpty = connected.length + available.length === 0;
  // The error title depends on the message text: one that contains "authentication" in lower case
  // asks the user to sign in, and others report a failed load. Connected rows are keyed by display
  // slug, since the app's id would repeat for an app with several accounts.
  return (
    <div className="flex flex-col gap-2 px-2 pb-4">
      {isEmpty && !loaded && (
        <p role="status" className="flex items-center justify-center gap-2 py-10 text-muted-foreground">
          <LoadingIndicator label="Loading apps…" />
        </p>
      )}
      {error && (
        <ErrorState
          title={error.message.includes('authentication') ? 'Sign in to see apps' : 'Failed to load apps'}
          description={<span className="wrap-anywhere">{error.message}</span>}
          onRetry={refetch}
        />
      )}
      {connected.length > 0 && (
        <SourceGroup title="Connected">
          {connected.map((entry) => (
            <SourceListRow
              key={entry.key}
              entry={entry}
              selected={entry.key === selectedKey}
              onOpen={actions.onIntegrationClick}
              onDisconnect={actions.onDisconnectIntegration}
              onReconnect={actions.onConnectIntegration}
            />
          ))}
        </SourceGroup>
      )}
      {connected.length > 0 && available.length > 0 && <Separator />}
      {available.length > 0 && (
        <SourceGroup title="Available">
          {available.map((integration) => (
            <AvailableSourceRow
              key={integration.id}
              integration={integration}
              connecting={actions.connectingIntegrationIds.has(integration.id)}
              onConnect={actions.onConnectIntegration}
              onCancel={actions.onCancelConnectIntegration}
            />
          ))}
        </SourceGroup>
      )}
      {productLinks.connectorRequest && <RequestConnectorRow />}
    </div>
  );
}
