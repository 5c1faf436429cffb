/*
 * Draws sign-in requests where the transcript has a place for them: under a call that connects a
 * source, under another tool call, or at the end. Each slot takes the session from the transcript
 * slot context, looks up its placement and leaves the drawing to `PlacedRequest`.
 */
import { parseConnectSourceInput } from '@ostral/core/tools/connect-source';
import { AuthRequestRow } from '../../../sources/auth-request/auth-request-row';
import { useTranscriptSlotContext } from '../../transcript/transcript-slot-context';
import { defineToolCard, type ToolCall } from '../tool-card';
import type { AuthRequestPlacement } from './partition-auth-requests';
import { useAuthRequestPlacements } from './use-auth-request-placements';

/**
 * The memo inside the hook belongs to the component that calls it, so each mounted slot works out
 * the partition for itself.
 */
function usePlacements() {
  return useAuthRequestPlacements(useTranscriptSlotContext().sessionId);
}

/**
 * Most lookups may find nothing; an undefined placement then renders nothing.
 */
function PlacedRequest({ placement }: { placement: AuthRequestPlacement | undefined }) {
  const { sessionId, workspaceId } = useTranscriptSlotContext();
  return placement && <AuthRequestRow {...placement} sessionId={sessionId} workspaceId={workspaceId} />;
}

function ConnectSourceRequestSlot({ toolUse }: ToolCall) {
  return <PlacedRequest placement={usePlacements().connectSourceRequestsBySourceCallId.get(toolUse.id)} />;
}

export const connectSourceToolCard = defineToolCard({
  kind: 'connect-source',
  primitive: 'component-invocation',
  // A refused call keeps its row, which says why.
  parse: ({ toolUse, result }) =>
    result?.is_error ? null : parseConnectSourceInput(toolUse.name, toolUse.input),
  View: ConnectSourceRequestSlot,
});

/** The request that arose during any other tool call. */
export function AuthRequestStateSlot({ sourceCallId }: { sourceCallId: string }) {
  return (
    <PlacedRequest placement={usePlacements().authStateRenderingRequestsBySourceCallId.get(sourceCallId)} />
  );
}

/** The requests that have no place in the transcript. An open one can always be answered. */
export function TailAuthRequests() {
  // A request that has ended stays interactive here only if it is the last in the list. Of three
  // that are pending, ended and ended, the first and the third are interactive.
  const { tailAuthRequests } = usePlacements();
  return tailAuthRequests.map((request) => (
    <div key={request.requestId} className="mt-2">
      <PlacedRequest
        placement={{
          request,
          isInteractive: request.status === 'pending' || request === tailAuthRequests.at(-1),
        }}
      />
    </div>
  ));
}
