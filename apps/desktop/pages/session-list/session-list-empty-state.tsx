/*
 * Picks the message for a list without rows by the kind of the current filter.
 */
import { Archive, CheckCheck, MessageSquare } from 'lucide-react';
import { EmptyMessage } from '../ui/empty-state';
import type { SessionFilter } from './session-filter';

export function SessionListEmptyState({ currentFilter }: { currentFilter: SessionFilter }) {
  switch (currentFilter.kind) {
    case 'archived':
      return (
        <EmptyMessage
          icon={<Archive />}
          title="No archived sessions"
          description="Sessions you archive will appear here. Archive sessions to keep your list tidy while preserving conversations."
        />
      );
    // Describes being caught up, not an empty app: sessions may exist and all have been read.
    case 'unread':
      return (
        <EmptyMessage
          icon={<CheckCheck />}
          title="No unread sessions"
          description="You're all caught up. Sessions with unread messages will appear here."
        />
      );
    // Takes the remaining kinds: "all", "allSessions", "flagged", "label" and "view". A kind added
    // to the filter lands here too, without a type error.
    default:
      return (
        <EmptyMessage
          className="py-1"
          icon={<MessageSquare />}
          title="No sessions yet"
          description="Sessions with your agent appear here. Start one to get going."
        />
      );
  }
}
