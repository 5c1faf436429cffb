/*
 * Connects a sign-in request in a chat to the bridge. Requests that name a page host go to their
 * own row; the others get a card whose attempt is tracked here. An attempt can end through the
 * answer to the connect call or through a pushed event, and both paths set the same state. The
 * request's own status is not changed here but comes in through props.
 */
import type { IntegrationConnectResolved } from '@ostral/contract/pushed-events';
import { delay } from '@ostral/core/async/delay';
import { baseSlugOf } from '@ostral/core/integrations/display-slug';
import type { AuthElicitationView } from '@ostral/core/sessions/session-runtime-projection';
import { useEffect, useState } from 'react';
import { getUserErrorMessage, IpcCallError } from '../../bridge-client/errors';
import { ipcClient } from '../../bridge-client/ipc-client';
import { rpc } from '../../bridge-client/requests';
import { useFreshIntegrations } from '../../stores/data/data-hooks';
import { sessionStore } from '../../stores/session/session-store';
import { rendererErrorReporter } from '../../telemetry/error-reporter';
import { findExpiredAccount } from '../expired-account';
import { useSkillLaunchGate } from '../skill-launch-gate';
import { AuthRequestCard, type InteractionState } from './auth-request-card';
import { PageRequestRow } from './page-request-row';

/** A little longer than the main process refuses a new attempt. */
const COOL_DOWN_MS = 2500;

/** After each, the user can try again. */
const ENDINGS: Partial<Record<IntegrationConnectResolved['status'], string>> = {
  timeout: 'Connection timed out',
  failed: 'Connection failed',
};

interface AuthRequestRowProps {
  request: AuthElicitationView;
  sessionId: string;
  workspaceId: string;
  /**
   * If false, the card is shown as inactive whatever the local state is.
   */
  isInteractive?: boolean;
}

/** The card with which the agent, or one of its servers, asks the user in a chat to sign in. */
export function AuthRequestRow(props: AuthRequestRowProps) {
  // The choice is made between components, not inside one, so each can call its own hooks
  // unconditionally.
  return props.request.pageHost ? <PageRequestRow {...props} /> : <ConnectRequestRow {...props} />;
}

function ConnectRequestRow({ request, sessionId, workspaceId, isInteractive = true }: AuthRequestRowProps) {
  const { requestId, sourceSlug } = request;
  const { gateConnect } = useSkillLaunchGate();
  // Set when this sign-in renews an expired account. Its label then appears on the card, and its
  // id goes along with the connect call.
  const expired = findExpiredAccount(useFreshIntegrations().data, sourceSlug);
  const [state, setState] = useState<InteractionState>('ready');
  const [localError, setLocalError] = useState<string>();

  // Leaving the cool-down or unmounting runs what delay returned as the effect's cleanup.
  useEffect(
    () => (state === 'coolingDown' ? delay(() => setState('ready'), COOL_DOWN_MS) : undefined),
    [state],
  );

  // The attempt may be one that another screen started.
  useEffect(
    () =>
      ipcClient.onIntegrationConnectResolved(({ status, ...resolution }) => {
        // Events for other workspaces or apps are skipped. The slug is reduced to its base first,
        // since that is the form compared with the event's id.
        if (resolution.workspaceId !== workspaceId || resolution.integrationId !== baseSlugOf(sourceSlug))
          return;
        setState('ready');
        // A status without an entry in ENDINGS gives undefined, which clears an earlier error.
        setLocalError(ENDINGS[status]);
      }),
    [workspaceId, sourceSlug],
  );

  // The old error is cleared first, because the card would show it in place of the "Complete
  // authentication" hint.
  async function connect(): Promise<void> {
    setLocalError(undefined);
    setState('submitting');
    try {
      const { status } = await rpc('integrations.connect', {
        workspaceId,
        id: sourceSlug,
        sourceId: expired?.id,
        sessionContext: { sessionId, authRequestId: requestId },
      });
      // With any other status the card stays at "submitting", and the pushed event or a cancel
      // brings it back.
      if (status === 'connected') setState('ready');
    } catch (error) {
      const failure = error instanceof IpcCallError ? error.ipcError : undefined;
      // Only a retry that asks for backoff counts as transient. It leads to the cool-down, after
      // which Connect is enabled again; other failures enable it at once.
      const isTransient = failure?.recovery.kind === 'retry' && failure.recovery.backoff;
      rendererErrorReporter.reportError('Failed to connect integration', error, {
        'error.type': 'integration_connect_failed',
        'connect.classification': isTransient ? 'transient' : 'permanent',
        ...(failure && { 'connect.category': failure.category }),
      });
      setLocalError(getUserErrorMessage(error) || 'Failed to connect app');
      setState(isTransient ? 'coolingDown' : 'ready');
    }
  }

  async function cancel(): Promise<void> {
    setState('cancelling');
    // A failure here is reported but not shown. It is caught in place so that the card still
    // leaves "cancelling" below.
    await rpc('integrations.cancelConnect', { workspaceId, integrationId: sourceSlug }).catch(
      (error: unknown) =>
        rendererErrorReporter.reportError('Failed to cancel integration connection', error, {
          'error.type': 'integration_connect_cancel_failed',
        }),
    );
    setState('ready');
  }

  async function refuse(): Promise<void> {
    // Settles the request itself as cancelled, while cancel() only stops the attempt. On success
    // no local state changes.
    await sessionStore
      .runCommand(sessionId, { type: 'completeAuth', requestId, sourceSlug, success: false, cancelled: true })
      .catch((error: unknown) => setLocalError(getUserErrorMessage(error) || 'Could not close this request'));
  }

  return (
    <AuthRequestCard
      request={request}
      account={expired?.label ?? expired?.accountLabel}
      interactionState={isInteractive ? state : 'inactive'}
      localError={localError}
      onAuthorize={() => gateConnect(sourceSlug, () => void connect())}
      onCancel={cancel}
      onRefuse={refuse}
    />
  );
}
