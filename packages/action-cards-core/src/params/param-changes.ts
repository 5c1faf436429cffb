import type { ActionKind, CardParams } from '../action-card';
import { type CardShape, manifestForKind } from '../manifest';
import type { AttachmentRef } from './attachments';

/**
 * A card's params are stored whole. So that no writer undoes another's work, each lays only its own fields over the
 * record as it is stored at that moment.
 */
type OwnFields = readonly string[];

/** What the user types or chooses on the card itself. */
const USER_FIELDS: Record<CardShape, OwnFields> = {
  email: ['destination', 'cc', 'bcc', 'message'],
  message: ['to', 'message', 'sendAs'],
  invitation: ['message'],
  call: [],
  event: [],
};

/** What depends on the account that the card goes through, or on the conversation that it goes to. */
const ROUTING_FIELDS: OwnFields = [
  'destination',
  'sender',
  'mailbox',
  'signature',
  'cc',
  'toOverride',
  'replyAddressees',
  'threadTs',
  'sendAs',
];

/** A field that `changed` lacks is removed. */
function layOver(stored: CardParams, changed: CardParams, own: OwnFields): CardParams {
  const kept = Object.entries(stored).filter(([key]) => !own.includes(key));
  const written = own.map((key) => [key, changed[key]]).filter(([, value]) => value !== undefined);
  return Object.fromEntries([...kept, ...written]);
}

/** Once the user has typed in such a field, the card shows their text and not what is stored. */
export function isTypedByUser(kind: ActionKind, field: string): boolean {
  const shape = manifestForKind(kind)?.shape;
  return shape !== undefined && USER_FIELDS[shape].includes(field);
}

/** `draft` is all that the page shows, which may be older than the record. */
export function applyUserEdit(kind: ActionKind, stored: CardParams, draft: CardParams): CardParams {
  const shape = manifestForKind(kind)?.shape;
  return shape ? layOver(stored, draft, USER_FIELDS[shape]) : stored;
}

export function applyRouting(stored: CardParams, routed: CardParams): CardParams {
  return layOver(stored, routed, ROUTING_FIELDS);
}

export function applyAttachments(stored: CardParams, attachments: AttachmentRef[]): CardParams {
  return { ...stored, attachments };
}

/**
 * `changes` holds only what the agent revises, and is already known to be the agent's to set. A blank clears a field
 * that can be absent, and leaves any other as it was.
 */
export function applyRevision(stored: CardParams, changes: CardParams, optional: OwnFields): CardParams {
  const isCleared = (key: string) => changes[key] === '' && optional.includes(key);
  const kept = Object.entries(stored).filter(([key]) => !isCleared(key));
  const written = Object.entries(changes).filter(([, value]) => value !== '');
  return Object.fromEntries([...kept, ...written]);
}
