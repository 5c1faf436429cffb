import { pickDefined } from '@ostral/core/records/pick';
import type { PendingInput } from '@ostral/core/sessions/pending-input';

/** A queued message as the sidecar keeps it. */
export interface StoredPendingInput extends Omit<PendingInput, 'content'> {
  content: { type: string; text?: string }[];
}

export function toStoredPendingInput(input: PendingInput): StoredPendingInput {
  return {
    id: input.id,
    content: [{ type: 'text', text: input.content }],
    priority: input.priority ?? 'next',
    queuedAt: input.queuedAt,
    ...(input.storedAttachments?.length ? { storedAttachments: input.storedAttachments } : {}),
    ...pickDefined(input, ['folder', 'options', 'isHeld']),
  };
}

export function fromStoredPendingInput(stored: StoredPendingInput): PendingInput {
  // A migrated record carries its queue over as it was stored, which may be as plain text.
  const content = Array.isArray(stored.content)
    ? stored.content.map((block) => (block.type === 'text' ? (block.text ?? '') : '')).join('')
    : stored.content;
  return {
    ...pickDefined(stored, [
      'id',
      'queuedAt',
      'folder',
      'priority',
      'storedAttachments',
      'options',
      'isHeld',
    ]),
    content,
  };
}
