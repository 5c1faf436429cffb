/*
 * Builds the settings page for the local connections of the active workspace and holds the state
 * that opens its dialogs. The config hook supplies servers and files; the checks wrap its refetch
 * in a refresh that the buttons, the change review and the credential dialog share. List actions
 * either run an operation directly or open a dialog by setting state. Each dialog is mounted only
 * while its state is set, so it starts fresh every time it opens.
 */
import { Plus, RefreshCw } from 'lucide-react';
import { useState } from 'react';
import { SettingsPageFrame } from '../settings/settings-page-frame';
import { useActiveWorkspaceId } from '../stores/workspace/workspace-state';
import { Button } from '../ui/button';
import { cn } from '../ui/cn';
import { EmptyMessage } from '../ui/empty-state';
import { ErrorState } from '../ui/error-state';
import { SettingsSection } from '../ui/settings/settings-section';
import { Skeleton } from '../ui/skeleton';
import { AddLocalMcpDialog } from './add/add-dialog';
import { LocalMcpConfigFiles } from './config-files';
import { LocalMcpCredentialDialog } from './credential-dialog';
import { DevOAuthCallbackPortNotice, LocalMcpExperimentalNotice } from './notices';
import { LocalMcpChangeReviewDialog } from './review/change-review-dialog';
import { useChangeReview } from './review/use-change-review';
import { createServerOperations } from './server-operations';
import type { LocalMcpCredentialRequest } from './servers/server-actions';
import { LocalMcpServerList } from './servers/server-list';
import { useLocalMcpConfig } from './use-local-mcp-config';
import { usePending } from './use-pending';
import { useServerChecks } from './use-server-checks';

function LocalMcpSettingsView({ workspaceId }: { workspaceId: string }) {
  const { data: config, error, refetch } = useLocalMcpConfig(workspaceId);
  // Until the config has loaded this is an empty list, so the dialogs below can rely on getting an
  // array.
  const servers = config?.servers ?? [];
  // Must come before the operations and the review, which are both built on what it returns.
  const checks = useServerChecks(workspaceId, config, refetch);
  // Made anew on each render, so the operations work with the checks of that render.
  const operations = createServerOperations(workspaceId, checks);
  // Adding, removing and migrating all go through this one object. The add and review dialogs
  // receive it too, so they can move the user from picking a change to reviewing it.
  const review = useChangeReview(workspaceId, checks.refresh);
  // Null means the dialog is closed. The request is kept as it was when the user chose the action,
  // so the dialog also gets the current servers to look up a changed entry.
  const [credentialRequest, setCredentialRequest] = useState<LocalMcpCredentialRequest | null>(null);
  // Covers the refreshes started by the Refresh and Try again buttons. A dialog that calls
  // checks.refresh itself goes past this flag, so the icon does not spin for it.
  const [refreshing, trackRefresh] = usePending();
  const refresh = () => void trackRefresh(checks.refresh());

  // Without a config, an error is shown only while no tracked refresh runs, so Try again swaps it
  // for the skeleton. Once a config is held, the list stays and a load error is not shown in its
  // place. Among the list's actions, the three named after the spread open a dialog and would win
  // over operations of the same name. One config file with an error, of either scope, is enough to
  // set hasFaultyFile.
  return (
    <>
      <div className="flex flex-col gap-2">
        <LocalMcpExperimentalNotice />
        {config?.devOAuthCallbackPorts && (
          <DevOAuthCallbackPortNotice
            ports={config.devOAuthCallbackPorts}
            onRotate={operations.rotateCallbackPort}
          />
        )}
      </div>

      {!config &&
        (error && !refreshing ? (
          <ErrorState
            title={`Could not load local connections. (${error.message})`}
            retryLabel="Try again"
            onRetry={refresh}
          />
        ) : (
          <Skeleton className="h-40 rounded-xl" />
        ))}

      {config && (
        <>
          <SettingsSection
            title="Configured"
            description="Local tool connections visible to this workspace on this device."
            action={
              <div className="flex gap-2">
                <Button size="sm" onClick={review.openAdd}>
                  <Plus className="size-3.5" />
                  Add connection
                </Button>
                <Button variant="outline" size="sm" disabled={refreshing} onClick={refresh}>
                  <RefreshCw className={cn('size-3.5', refreshing && 'animate-spin')} />
                  Refresh
                </Button>
              </div>
            }
          >
            <LocalMcpServerList
              servers={servers}
              stateOf={checks.stateOf}
              onAdd={review.openAdd}
              hasFaultyFile={Object.values(config.files).some(({ error }) => error !== undefined)}
              actions={{
                ...operations,
                remove: review.reviewRemoval,
                migrateCredentials: review.reviewMigration,
                captureCredential: setCredentialRequest,
              }}
            />
          </SettingsSection>
          <SettingsSection
            title="Config Files"
            description="Ostral reads workspace config over global config."
          >
            <LocalMcpConfigFiles files={config.files} />
          </SettingsSection>
        </>
      )}

      {review.adding && <AddLocalMcpDialog workspaceId={workspaceId} review={review} />}
      {review.draft && <LocalMcpChangeReviewDialog draft={review.draft} review={review} servers={servers} />}
      {credentialRequest && (
        <LocalMcpCredentialDialog
          workspaceId={workspaceId}
          request={credentialRequest}
          servers={servers}
          refresh={checks.refresh}
          onHelp={operations.helpWithCredential}
          onClose={() => setCredentialRequest(null)}
        />
      )}
    </>
  );
}

export function LocalMcpSettingsPage() {
  // The view is mounted only with an id, so its hooks need not handle a missing workspace. Since
  // the id is also its key, a switch makes React discard the old view with all its state and mount
  // a new one.
  const workspaceId = useActiveWorkspaceId();
  return (
    <SettingsPageFrame title="Local MCPs">
      {workspaceId ? (
        // A review or a typed secret must not follow the user into another workspace.
        <LocalMcpSettingsView key={workspaceId} workspaceId={workspaceId} />
      ) : (
        <EmptyMessage title="No workspace selected" />
      )}
    </SettingsPageFrame>
  );
}
