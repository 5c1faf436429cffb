/*
 * Shows a titlebar button whose popover lists the awaited replies of one session, each with its
 * remaining time and a cancel button. The rows come from the shared awaitedReplies resource, and
 * cancelling only sends a command. Nothing is removed locally, so a row goes when the resource no
 * longer holds it, and the button goes with the last row.
 */
import type { AwaitedReplyWatcher } from '@ostral/action-cards-core/awaited-reply';
import { ActionCardId } from '@ostral/ids/kinds';
import { MailQuestion, X } from 'lucide-react';
import { useResource } from '../../stores/data/data-hooks';
import { IconButton, TitlebarIconButton } from '../../ui/icon-button';
import { Popover, PopoverPanel, PopoverTrigger } from '../../ui/popover';
import { useNow } from '../../ui/use-now';
import { runCardCommand } from '../card-handlers';
import { formatWatcherExpiry } from './format-watcher-expiry';

/**
 * The command is addressed by the id of the card that the watcher belongs to, not by the watcher's
 * own id, which serves only as the list key. The promise is dropped, so callers can't tell when
 * the command has finished.
 */
function cancelReplyWatcher(workspaceId: string, { cardId }: AwaitedReplyWatcher): void {
  void runCardCommand(
    { action: 'cancelAwaitedReply', id: ActionCardId.fromUuid(cardId), workspaceId },
    'Could not cancel reply watcher',
  );
}

function ReplyWatcherList({
  watchers,
  onCancel,
}: {
  watchers: AwaitedReplyWatcher[];
  onCancel: (watcher: AwaitedReplyWatcher) => void;
}) {
  // One reading of the time serves the whole list, so rows that expire at the same moment always
  // show the same words.
  const now = useNow();
  return (
    <ul className="max-h-80 divide-y overflow-y-auto">
      {watchers.map((watcher) => (
        <li key={watcher.id} className="flex items-center gap-2 px-3 py-2">
          <div className="min-w-0 flex-1">
            <p className="truncate font-medium">{watcher.sourceLabel}</p>
            <p className="text-muted-foreground text-xs">{formatWatcherExpiry(watcher.expiresAt, now)}</p>
          </div>
          <IconButton
            size="sm"
            label={`Cancel reply watcher on ${watcher.sourceLabel}`}
            tooltip={null}
            onClick={() => onCancel(watcher)}
          >
            <X />
          </IconButton>
        </li>
      ))}
    </ul>
  );
}

/** Lists the replies that a session is waiting for. Absent while there are none. */
export function ActiveReplyWatchersButton({
  workspaceId,
  sessionId,
}: {
  workspaceId: string;
  sessionId: string;
}) {
  // The resource can hold watchers of other sessions, which must count neither in the list nor in
  // the number of the label.
  const watchers = useResource('awaitedReplies').data.filter((watcher) => watcher.sessionId === sessionId);
  if (watchers.length === 0) return null;
  return (
    <Popover>
      <PopoverTrigger asChild>
        <TitlebarIconButton
          icon={<MailQuestion />}
          tooltip="Active reply watchers"
          aria-label={`${watchers.length} active reply ${watchers.length === 1 ? 'watcher' : 'watchers'}`}
        />
      </PopoverTrigger>
      <PopoverPanel align="end" sideOffset={8} className="w-72 p-0">
        <ReplyWatcherList
          watchers={watchers}
          onCancel={(watcher) => cancelReplyWatcher(workspaceId, watcher)}
        />
      </PopoverPanel>
    </Popover>
  );
}
