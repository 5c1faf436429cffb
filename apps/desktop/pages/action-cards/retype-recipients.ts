import { splitRecipients } from '@ostral/action-cards-core/recipients';
import { combineChanges } from '../markdown-editor/combine-changes';

/** What `retypeText` does, for a list of recipients, so that nobody gets the address of another, and each is in it once. */
export function retypeRecipients(before: string, typed: string, revised: string): string {
  const { pieces } = combineChanges(
    splitRecipients(before),
    splitRecipients(typed),
    splitRecipients(revised),
  );
  return [...new Set(pieces)].join(', ');
}
