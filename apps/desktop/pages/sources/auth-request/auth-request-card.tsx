/*
 * Draws the card that asks the user to connect an app, without any state of its own. What it shows
 * depends on two things: the status of the request, and the interaction state that the parent
 * keeps for the current attempt. A settled status takes precedence; only a pending request looks
 * at the attempt. Both paths produce a description and a right-hand slot, which a shared frame
 * lays out.
 */
import type { AuthElicitationView } from '@ostral/core/sessions/session-runtime-projection';
import { CircleAlert, CircleCheck, CircleSlash } from 'lucide-react';
import type { ReactNode } from 'react';
import { Button } from '../../ui/button';
import { cn } from '../../ui/cn';
import { ColorPill } from '../../ui/color-pill';
import { Spinner } from '../../ui/spinner';
import { SourceIcon } from '../source-icon';

/**
 * The phase of an attempt on this card, apart from the request's own status. While "inactive", the
 * card offers no buttons; "coolingDown" blocks a new attempt but still lets the user refuse.
 */
export type InteractionState = 'inactive' | 'cancelling' | 'submitting' | 'coolingDown' | 'ready';

interface AuthRequestCardProps {
  request: AuthElicitationView;
  /** Whose sign-in has expired. In a browser that knows several, the user has to choose the same again. */
  account?: string;
  interactionState: InteractionState;
  /**
   * Shown in place of the description, but only while the request is pending. A failed request
   * shows its own error instead.
   */
  localError?: string;
  onAuthorize(): void;
  /**
   * Belongs to the button shown during an attempt, whereas onRefuse belongs to "Not now".
   */
  onCancel(): void;
  /** Closes the request for good. */
  onRefuse(): void;
}

interface RowContent {
  description: ReactNode;
  rightSlot: ReactNode;
}

function RefuseButton({ onRefuse }: Pick<AuthRequestCardProps, 'onRefuse'>) {
  return (
    <Button variant="ghost" size="sm" onClick={onRefuse}>
      Not now
    </Button>
  );
}

/**
 * Returns undefined for a pending request, which tells the card to use pendingContent.
 */
function finalContent({
  request: { status, sourceName, email, workspace, error },
  interactionState,
  onRefuse,
}: AuthRequestCardProps): RowContent | undefined {
  switch (status) {
    case 'completed':
      // Missing parts drop out before joining. With an email but no workspace, this gives "Gmail
      // is connected · Signed in as" and the address.
      return {
        description: [
          `${sourceName} is connected`,
          email && `Signed in as ${email}`,
          workspace && `Workspace: ${workspace}`,
        ]
          .filter(Boolean)
          .join(' · '),
        rightSlot: <CircleCheck role="img" aria-label="Connected" className="size-4 text-success-text" />,
      };
    case 'cancelled':
      return {
        description: 'Authentication was cancelled',
        rightSlot: <CircleSlash role="img" aria-label="Cancelled" className="size-4 text-muted-foreground" />,
      };
    case 'failed':
      // A failed request can still be refused, as long as the card is interactive, but the card
      // offers no new attempt.
      return {
        description: error || 'Connection failed',
        rightSlot: (
          <>
            {interactionState !== 'inactive' && <RefuseButton onRefuse={onRefuse} />}
            <CircleAlert role="img" aria-label="Failed" className="size-4 text-destructive-text" />
          </>
        ),
      };
    case 'pending':
      return undefined;
  }
}

function pendingContent({
  account = 'this app',
  interactionState,
  localError,
  onAuthorize,
  onCancel,
  onRefuse,
}: AuthRequestCardProps): RowContent {
  const button = { variant: 'outline', size: 'sm', 'data-tutorial': 'oauth-sign-in-button' } as const;
  // An empty or missing message leaves this falsy, so the usual description shows through the ||
  // below.
  const error = localError && (
    <span role="alert" title={localError} className="text-destructive-text">
      {localError}
    </span>
  );
  // Both states share one button, so that pressing Cancel turns it into a disabled "Cancelling" in
  // the same place.
  if (interactionState === 'submitting' || interactionState === 'cancelling') {
    const cancelling = interactionState === 'cancelling';
    return {
      description: error || (
        <>
          <Spinner className="mr-1.5" />
          Complete authentication in your browser
        </>
      ),
      rightSlot: (
        <Button {...button} disabled={cancelling} onClick={onCancel}>
          {cancelling && <Spinner />}
          {cancelling ? 'Cancelling' : 'Cancel'}
        </Button>
      ),
    };
  }
  // When inactive, the slot is false and the frame leaves out its container. During the cool-down
  // only Connect is disabled.
  return {
    description: error || `Connect ${account} so that Ostral can continue`,
    rightSlot: interactionState !== 'inactive' && (
      <>
        <RefuseButton onRefuse={onRefuse} />
        <Button {...button} disabled={interactionState === 'coolingDown'} onClick={onAuthorize}>
          Connect
        </Button>
      </>
    ),
  };
}

/**
 * Extends RowContent so that the result of either content function can be spread straight into the
 * frame.
 */
interface RequestFrameProps extends RowContent {
  request: AuthElicitationView;
  kind: string;
  className?: string;
}

/**
 * Knows nothing of attempts or statuses, so other kinds of request can reuse it with their own
 * label and content.
 */
export function RequestFrame({ request, kind, className, description, rightSlot }: RequestFrameProps) {
  return (
    <div
      className={cn(
        'flex w-fit max-w-full items-center gap-3 rounded-xl bg-card py-2.5 pr-3.5 pl-3 text-sm shadow-minimal',
        className,
      )}
    >
      <SourceIcon name={request.sourceName} icon={request.displayIcon} />
      <div className="min-w-0 pr-4">
        <div className="flex items-center gap-2">
          <span className="truncate font-medium">{request.sourceName}</span>
          <ColorPill>{kind}</ColorPill>
        </div>
        <div className="mt-0.5 truncate text-muted-foreground text-xs">{description}</div>
      </div>
      {rightSlot && <div className="flex shrink-0 items-center gap-1">{rightSlot}</div>}
    </div>
  );
}

export function AuthRequestCard(props: AuthRequestCardProps) {
  const { request, interactionState } = props;
  const final = finalContent(props);
  // Only an interactive card is tinted on completion; a settled card that is inactive has its text
  // made unselectable instead.
  const interactive = interactionState !== 'inactive';
  return (
    <RequestFrame
      {...(final ?? pendingContent(props))}
      request={request}
      kind="Connected app"
      className={cn(
        interactive && request.status === 'completed' && 'bg-success-5',
        final && !interactive && 'select-none',
      )}
    />
  );
}
