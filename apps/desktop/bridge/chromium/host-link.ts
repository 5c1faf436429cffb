import {
  type HostMessage,
  type PageMessage,
  POST_TO_HOST,
  RECEIVE_FROM_HOST,
} from '@ostral/contract/bridge/chromium-link';
import { decodeWire, encodeWire } from '@ostral/contract/bridge/wire-codec';

const listeners: ((message: HostMessage) => void)[] = [];
let received = '';

Reflect.set(globalThis, RECEIVE_FROM_HOST, (piece: string, isLast: boolean) => {
  received += piece;
  if (!isLast) return;
  const text = received;
  received = '';
  const message = decodeWire(text) as HostMessage;
  for (const listener of listeners) listener(message);
});

export function postToHost(message: PageMessage): void {
  Reflect.get(globalThis, POST_TO_HOST)(encodeWire(message));
}

export function onHostMessage(listener: (message: HostMessage) => void): void {
  listeners.push(listener);
}
