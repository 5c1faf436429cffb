/*
 * Carries messages between the isolated world and the host through two functions on the global
 * object, one called by the host and one called here. Incoming text may come in pieces, which are
 * joined by id, decoded after the last one and handed to the listeners in the order they were
 * added.
 */
import {
  type HostMessage,
  type PageMessage,
  POST_TO_HOST,
  RECEIVE_FROM_HOST,
} from '@ostral/contract/bridge/chromium-link';
import { decodeWire, encodeWire } from '@ostral/contract/bridge/wire-codec';

const listeners: ((message: HostMessage) => void)[] = [];
/** By message, since others pass a file on its way. */
const received = new Map<number, string>();

// Pieces are appended as they come, so those of one id must arrive in order, while different ids
// may interleave.
Reflect.set(globalThis, RECEIVE_FROM_HOST, (id: number, piece: string, isLast: boolean) => {
  const text = (received.get(id) ?? '') + piece;
  if (!isLast) return void received.set(id, text);
  received.delete(id);
  const message = decodeWire(text) as HostMessage;
  for (const listener of listeners) listener(message);
});

export function postToHost(message: PageMessage): void {
  Reflect.get(globalThis, POST_TO_HOST)(encodeWire(message));
}

export function onHostMessage(listener: (message: HostMessage) => void): void {
  listeners.push(listener);
}
