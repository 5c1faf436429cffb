/*
 * Holds the compact rows that report events in a transcript, such as compaction, background tasks,
 * resolved action cards, awaited replies and denied permissions. Most of them choose an icon, a
 * badge and a text from their entry and pass these to a shared badge row. Where there is text
 * worth reading, the row becomes the summary of a collapsible block that holds it.
 */
import { trimmedText } from '@ostral/core/text/trimmed-text';
import { getToolDisplayName } from '@ostral/core/tools/tool-display-names';
import { Ban, Bot, Check, Clock, Reply, X } from 'lucide-react';
import type { ComponentProps } from 'react';
import { Spinner } from '../../ui/spinner';
import { StatusBadge } from '../../ui/status-badge';
import { actionKindLabels } from './action-kind-labels';
import { RowDetails, SentTextDetails } from './sent-text-details';
import { SystemRow, type SystemRowProps } from './system-row';

interface BadgeRowProps extends ComponentProps<typeof SystemRow> {
  badge: string;
  variant?: ComponentProps<typeof StatusBadge>['variant'];
}

/**
 * Takes badge, variant and children for itself and passes the remaining props, such as icon and
 * subtype, on to SystemRow. The text is cut off when it doesn't fit, so it should be short.
 */
export function BadgeRow({ badge, variant, children, ...row }: BadgeRowProps) {
  return (
    <SystemRow {...row}>
      <StatusBadge size="sm" variant={variant} className="self-center">
        {badge}
      </StatusBadge>
      <span className="truncate">{children}</span>
    </SystemRow>
  );
}

/**
 * Has no entry to read, so its subtype is written out here.
 */
export function CompactBoundaryRow() {
  return (
    <SystemRow subtype="compact_boundary" className="my-4 select-none items-center gap-3 text-xs">
      <hr className="flex-1" />
      Conversation Compacted
      <hr className="flex-1" />
    </SystemRow>
  );
}

export function BackgroundTaskStartedRow({ entry }: SystemRowProps<'task_started'>) {
  const icon = (
    <>
      <Bot />
      <Spinner className="text-xs" />
    </>
  );
  // The fixed sentence stands in when trimmedText yields nothing.
  return (
    <BadgeRow subtype={entry.subtype} icon={icon} badge="Task" variant="context">
      {trimmedText(entry.description) ?? 'Background task started.'}
    </BadgeRow>
  );
}

export function BackgroundTaskFinishedRow({ entry }: SystemRowProps<'task_notification'>) {
  return (
    <BadgeRow subtype={entry.subtype} icon={<Bot />} badge="Task" variant="context">
      {trimmedText(entry.summary) ?? 'Background task finished.'}
    </BadgeRow>
  );
}

/**
 * An executed card names what was done, such as 'Email Sent'; any other resolution reads 'Action
 * Dismissed'. The title falls back to the kind's display name only when it is null or undefined,
 * so an empty title stays empty. SentTextDetails returns the bare row if the entry has neither
 * header nor message.
 */
export function ActionCardResolutionRow({ entry }: SystemRowProps<'action_card_resolution'>) {
  const { display, executed } = actionKindLabels(entry.action_kind);
  const look =
    entry.resolution === 'executed'
      ? ({ icon: <Check className="text-success" />, badge: executed, variant: 'success' } as const)
      : { icon: <X />, badge: 'Action Dismissed' };
  return (
    <SentTextDetails entry={entry}>
      <BadgeRow subtype={entry.subtype} {...look}>
        {entry.title ?? display}
      </BadgeRow>
    </SentTextDetails>
  );
}

export function AwaitedReplyResolutionRow({ entry }: SystemRowProps<'awaited_reply_resolution'>) {
  const look =
    entry.outcome === 'reply'
      ? ({ icon: <Reply className="text-success" />, badge: 'Reply Received', variant: 'success' } as const)
      : // A reply may have come: not every backend reads the account.
        { icon: <Clock />, badge: 'Stopped Waiting' };
  // Built once because it serves two ends: alone as the whole result, or as the summary that opens
  // the reply.
  const row = (
    <BadgeRow subtype={entry.subtype} {...look}>
      {entry.title ?? actionKindLabels(entry.action_kind).display}
    </BadgeRow>
  );
  // Otherwise the text is a note to the agent.
  if (entry.outcome !== 'reply' || !entry.body?.trim()) return row;
  // The trim above only tests for blank text. The body itself is shown untouched, with its line
  // breaks kept.
  return (
    <RowDetails row={row}>
      <p className="whitespace-pre-wrap">{entry.body}</p>
    </RowDetails>
  );
}

export function PermissionDeniedRow({ entry }: SystemRowProps<'permission_denied'>) {
  // The message is used only if decision_reason is null or undefined. An empty reason therefore
  // hides the message too, and the line ends after the tool's name.
  const reason = entry.decision_reason ?? entry.message;
  return (
    <SystemRow subtype={entry.subtype} icon={<Ban className="text-destructive-text" />}>
      <span className="wrap-break-word min-w-0">
        <span className="text-foreground/80">
          Permission denied: {getToolDisplayName(entry.tool_name ?? 'tool')}
        </span>
        {reason && ` - ${reason}`}
      </span>
    </SystemRow>
  );
}
