/*
 * Shows the page of one source, looked up in the detail cache by workspace and display slug. What
 * the cache returns decides the view: a spinner or a not-found message without data, a connect
 * card for an app that is merely available, and otherwise the details with a title menu.
 * Disconnecting from that menu calls the backend, invalidates the integrations and leaves the
 * page. Connecting and reconnecting are handed to the parent through onConnect.
 */
import { readDisplaySlug } from '@ostral/core/integrations/display-slug';
import { type IntegrationDetail, sourceNeedsReconnect } from '@ostral/core/integrations/integration';
import { format } from 'date-fns';
import { useEffect } from 'react';
import { rpc } from '../../bridge-client/requests';
import { leaveScreen } from '../../routes/navigation';
import { invalidateResource } from '../../stores/data/data-store';
import { appToast } from '../../ui/app-toast';
import { Button } from '../../ui/button';
import { EmptyMessage, EmptyState } from '../../ui/empty-state';
import { PageBody } from '../../ui/page-column';
import { PageHeader } from '../../ui/page-header';
import { SettingsCard } from '../../ui/settings/settings-section';
import { Spinner } from '../../ui/spinner';
import { toastFailure } from '../../ui/toast-failure';
import { ConnectedAppMenuItems } from '../connected-app-menu-items';
import { SourceIcon } from '../source-icon';
import { integrationDetails } from './source-caches';
import { SourceToolsTable } from './source-tools-table';

interface SourcePageProps {
  /** A display slug. */
  sourceKey: string;
  workspaceId: string;
  /**
   * With a sourceId the connect renews that account; the connect card leaves it out, as there is
   * no account yet.
   */
  onConnect(slug: string, sourceId?: string): void;
}

/**
 * A missing time and 0 both give "Never". The "Connected At" row is skipped without a time, so
 * that word can appear only under "Last Used".
 */
const formatSourceTimestamp = (time?: number) => (time ? format(time, 'PPp') : 'Never');

async function disconnect({ workspaceId, id, name }: IntegrationDetail, sourceSlug: string): Promise<void> {
  try {
    await rpc('integrations.disconnect', { workspaceId, id });
  } catch (error) {
    toastFailure('Failed to delete connected app', error);
    // After a failed request the user stays on the page and no data is invalidated, since the
    // account still counts as connected.
    return;
  }
  // Not awaited, so the toast and the move to the list do not wait for fresh data.
  void invalidateResource('integrations');
  appToast.error(`Deleted connected app: ${name}`);
  // The source screen is named by the same display slug it was opened with, and the list is where
  // the user ends up. Staying would leave a page about an account that has just been removed.
  leaveScreen({ kind: 'source', sourceSlug }, { kind: 'sources' });
}

function InfoRow({ label, value }: { label: string; value: string }) {
  return (
    <div className="flex flex-wrap gap-x-3 px-4 py-2.5">
      <dt className="w-30 shrink-0 text-muted-foreground">{label}</dt>
      <dd className="min-w-0 truncate">{value}</dd>
    </div>
  );
}

/**
 * Shared by the connect card and the full page. The icon is dimmed for every status but
 * 'connected', so an expired sign-in looks inactive too.
 */
function SourceHero({ source: { name, icon, status, tagline } }: { source: IntegrationDetail }) {
  return (
    <div className="flex items-center gap-3.5">
      <SourceIcon name={name} icon={icon} size="lg" dimmed={status !== 'connected'} />
      <div className="min-w-0">
        <h2 className="truncate font-semibold text-lg">{name}</h2>
        {tagline && <p className="truncate text-muted-foreground">{tagline}</p>}
      </div>
    </div>
  );
}

/**
 * A local source gets no tools table, and as the table is what asks for the tools, none are
 * requested for it from here.
 */
function SourceInfoSections({ source }: { source: IntegrationDetail }) {
  const { accountLabel } = source;
  return (
    <PageBody>
      <SourceHero source={source} />
      <SettingsCard>
        <dl className="divide-y">
          {/* Not known of an account that was connected elsewhere. */}
          {source.createdAt && (
            <InfoRow label="Connected At" value={formatSourceTimestamp(source.createdAt)} />
          )}
          {accountLabel && <InfoRow label="Account" value={accountLabel} />}
          <InfoRow label="Last Used" value={formatSourceTimestamp(source.lastTestedAt)} />
        </dl>
      </SettingsCard>
      {source.type !== 'local' && <SourceToolsTable source={source} />}
    </PageBody>
  );
}

export function SourcePage({ sourceKey, workspaceId, onConnect }: SourcePageProps) {
  // The order of the key must match the parameters of the cache's load: workspace first, then the
  // display slug, which is sent as the id.
  const { data: source, loading, refetch } = integrationDetails.useEntry([workspaceId, sourceKey]);
  // An agent may have used the app since the page was last open.
  useEffect(() => void refetch(), [refetch]);
  // Data is tested before the loading flag, so a refetch over an entry that is still held does not
  // replace the page with a spinner.
  if (!source) {
    return (
      <>
        <PageHeader title={sourceKey} />
        {loading ? (
          <EmptyState className="text-lg text-muted-foreground">
            <Spinner />
          </EmptyState>
        ) : (
          <EmptyMessage title="Connected app not found" />
        )}
      </>
    );
  }
  // Splits the key into the app's slug, which onConnect expects, and the account index, which
  // finds the account below.
  const { slug, accountIndex } = readDisplaySlug(sourceKey);
  // The companion's connect card leads here. Without an account there are no tools to list and none to disconnect.
  if (source.status === 'available') {
    return (
      <>
        <PageHeader title={source.name} />
        <PageBody>
          <SourceHero source={source} />
          <Button className="self-start" onClick={() => onConnect(slug)}>
            Connect
          </Button>
        </PageBody>
      </>
    );
  }
  // Without a match there is no account id to renew, so the menu leaves out "Reconnect" even if
  // the source needs it.
  const account = source.connectedAccounts?.find((candidate) => candidate.accountIndex === accountIndex);
  return (
    <>
      <PageHeader
        title={source.name}
        titleMenu={
          <ConnectedAppMenuItems
            menu="dropdown"
            onDelete={() => void disconnect(source, sourceKey)}
            onReconnect={
              account && sourceNeedsReconnect(source) ? () => onConnect(slug, account.id) : undefined
            }
          />
        }
      />
      <SourceInfoSections source={source} />
    </>
  );
}
