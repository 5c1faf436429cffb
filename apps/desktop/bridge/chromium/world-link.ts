import type { Answer } from '@ostral/contract/bridge/transport';

// The page's world and the isolated one share only the document, so they talk through its events.
// The page can name members of the bridge this way, but never a channel.

export type ToBridge =
  | { type: 'call'; id?: number; member: string; args: unknown[] }
  | { type: 'subscribe'; id: number; member: string }
  | { type: 'unsubscribe'; id: number };

export type ToPage =
  { type: 'answer'; id: number; answer: Answer } | { type: 'event'; id: number; payload: unknown[] };

function direction<Message>(eventName: string) {
  return {
    post: (detail: Message) => void window.dispatchEvent(new CustomEvent(eventName, { detail })),
    listen: (listener: (message: Message) => void) =>
      window.addEventListener(eventName, (event) => listener((event as CustomEvent<Message>).detail)),
  };
}

export const toBridge = direction<ToBridge>('ostral:to-bridge');
export const toPage = direction<ToPage>('ostral:to-page');
