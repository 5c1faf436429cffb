/*
 * Asks the user to allow or deny one action of the agent and hands the answer to the caller,
 * tagged with the request's id. The request type picks the title and icon, and both buttons end in
 * the same decide step. That step compares the press with two times: when this card mounted, held
 * per card, and when a card last took an answer, held at module level and so shared by the cards
 * on screen.
 */
import type { PermissionRequest } from '@ostral/core/agent/permission-request';
import { FilePen, FileSearch, Plug, ShieldAlert, Terminal } from 'lucide-react';
import { type MouseEvent, useState } from 'react';
import { Button } from '../../ui/button';
import { cn } from '../../ui/cn';
import { isDoublePress } from '../../ui/double-press';
import type { PermissionDecision } from './structured-input';

const LOOKS = {
  bash: { title: 'Run shell command?', Icon: Terminal },
  file_write: { title: 'Write to this file?', Icon: FilePen },
  file_read: { title: 'Read this file?', Icon: FileSearch },
  mcp_mutation: { title: 'Call this connector?', Icon: Plug },
  api_mutation: { title: 'Call this API?', Icon: Plug },
  other: { title: 'Allow this action?', Icon: ShieldAlert },
};

/** Of whichever request. In a list, the next one moves up under the pointer. */
let answeredAt = Number.NEGATIVE_INFINITY;

interface PermissionRequestCardProps {
  request: PermissionRequest;
  onResponse: (response: PermissionDecision) => void;
  unstyled?: boolean;
}

export function PermissionRequestCard({ request, onResponse, unstyled }: PermissionRequestCardProps) {
  const { requestId, description, detail } = request;
  // The title is both the visible heading and the accessible name of the fieldset. A new request
  // type needs its entry in LOOKS, or this destructuring throws.
  const { title, Icon } = LOOKS[request.type];
  // The initialiser runs once per mount, so re-renders keep the first time. A card that is to
  // start afresh for another request has to be remounted, for example through its key.
  const [openedAt] = useState(() => performance.now());

  // The later of the two times counts. With a card opened at 5000 and the last answer at 5200, the
  // press is measured from 5200; before the first answer the minus infinity leaves openedAt to
  // decide.
  function decide(decision: PermissionDecision['decision']): void {
    // It was meant for the request before this one, or for the Stop button that was here.
    if (isDoublePress(Math.max(openedAt, answeredAt))) return;
    // Set before the response goes out, so that a second press is already measured against this
    // one while delivery is still under way.
    answeredAt = performance.now();
    onResponse({ type: 'permission_request', requestId, decision });
  }

  const button = {
    size: 'sm',
    className: 'min-w-20',
    // A message that is being written keeps the focus.
    onMouseDown: (event: MouseEvent) => event.preventDefault(),
  } as const;
  return (
    <fieldset
      aria-label={title}
      className={cn('min-w-0 p-4', !unstyled && 'rounded-xl bg-background shadow-minimal')}
    >
      <div className="flex gap-3">
        <span className="flex size-8 shrink-0 items-center justify-center rounded-full bg-info/12 text-info-text">
          <Icon className="size-4" />
        </span>
        <div className="min-w-0 flex-1 space-y-1.5">
          <p className="font-medium text-base">{title}</p>
          <p className="wrap-anywhere line-clamp-3 text-muted-foreground text-sm">{description}</p>
          {detail && detail !== description && (
            <pre className="wrap-anywhere max-h-[min(40vh,var(--composer-scroll-room,100vh))] select-text overflow-y-auto whitespace-pre-wrap rounded-md bg-foreground/4 px-2.5 py-2 font-mono text-xs">
              {detail}
            </pre>
          )}
          <p className="text-muted-foreground text-xs">
            Allow once. Denying tells the agent to try a different approach.
          </p>
        </div>
      </div>
      <div className="mt-3 flex justify-end gap-2">
        <Button variant="ghost" {...button} onClick={() => decide('deny')}>
          Deny
        </Button>
        <Button {...button} onClick={() => decide('allow')}>
          Allow
        </Button>
      </div>
    </fieldset>
  );
}
