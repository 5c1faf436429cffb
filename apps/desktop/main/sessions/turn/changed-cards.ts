import { createOstralContextBlock, type OstralContextBlock } from '@ostral/core/agent/context-block';
import type { SessionContext } from '../session-context';
import type { SessionInstance } from '../session-instance';
import { timeOfChange } from './changed-files';

/** Without it, the agent would go on with its own draft, such as a sum that the user has corrected on the card. */
export function describeChangedCards(
  { services }: SessionContext,
  session: SessionInstance,
): OstralContextBlock[] {
  const changes = services.actionCardService?.listUserChanges(session.id) ?? [];
  if (changes.length === 0) return [];
  const cards = changes.map(
    ({ id, fields, changedAt }) => `${id} (${fields.join(', ')}; last on ${timeOfChange(changedAt)})`,
  );
  const text = `The user has changed these action cards that you prepared: ${cards.join(', ')}. What you know of one from before that is out of date, so see list_action_cards before you rely on it.`;
  return [createOstralContextBlock('changed_cards', text)];
}
