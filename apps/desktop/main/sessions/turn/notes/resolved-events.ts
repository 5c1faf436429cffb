import {
  markSessionEntriesDelivered,
  synthesizeUndeliveredEvents,
} from '@ostral/shared/prompts/resolved-events';
import type { SessionContext } from '../../session-context';
import type { SessionInstance } from '../../session-instance';
import type { Note } from './note';

export function describeResolvedEvents(context: SessionContext, session: SessionInstance): Note | undefined {
  const { contextBlocks, deliveredUuids } = synthesizeUndeliveredEvents(session.entries);
  if (deliveredUuids.length === 0) return undefined;
  return {
    contextBlocks,
    // Not sooner: a stop can still keep the engine from hearing of them, and then the next turn tells them.
    onTold() {
      markSessionEntriesDelivered(session.entries, deliveredUuids, new Date().toISOString());
      context.persistSession(session);
    },
  };
}
