/*
 * Shows a request that the user completes on a page in their browser, with a button to open that
 * page again. It tracks no attempt, as there is nothing to submit here; the only local state is
 * the error from reopening.
 */
import type { AuthElicitationView } from '@ostral/core/sessions/session-runtime-projection';
import { useState } from 'react';
import { getUserErrorMessage } from '../../bridge-client/errors';
import { rpc } from '../../bridge-client/requests';
import { Button } from '../../ui/button';
import { RequestFrame } from './auth-request-card';

interface PageRequestRowProps {
  request: AuthElicitationView;
  sessionId: string;
}

/** A local MCP server waits until the user has done something on a page, which was opened as it asked. */
export function PageRequestRow({ request, sessionId }: PageRequestRowProps) {
  const [error, setError] = useState<string>();

  async function open() {
    // Brings back the "Finish on" hint while the new try runs.
    setError(undefined);
    // The page is identified by session and request ids, not by an address. A failure is caught
    // here, so the click handler can discard the promise, and its message stays until the next
    // press.
    await rpc('session.openAuthRequestPage', { sessionId, requestId: request.requestId }).catch(
      (failure: unknown) => setError(getUserErrorMessage(failure) || 'Could not open the page'),
    );
  }

  return (
    <RequestFrame
      request={request}
      kind="Local MCP"
      description={
        error ? (
          <span role="alert" className="text-destructive-text">
            {error}
          </span>
        ) : (
          `Finish on ${request.pageHost} in your browser`
        )
      }
      rightSlot={
        <Button variant="outline" size="sm" onClick={() => void open()}>
          Open again
        </Button>
      }
    />
  );
}
