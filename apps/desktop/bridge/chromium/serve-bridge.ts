/*
 * Runs bridge members in the isolated world for the page's world. A message from `toBridge` names
 * a member, which runs on a bridge built over the host link, and its result or events return
 * through `toPage` under the id the page chose. Requests to the host have numbers of their own,
 * from the `PendingCalls` in `createTransport`, so the two sets of ids must not be mixed.
 */
import { createPageBridge } from '@ostral/contract/bridge/page-bridge';
import type { PageTransport, Unsubscribe } from '@ostral/contract/bridge/transport';
import { settings } from './bridge-settings';
import { onHostMessage, postToHost } from './host-link';
import { PendingCalls } from './pending-calls';
import { toBridge, toPage } from './world-link';

function createTransport(): PageTransport {
  const requests = new PendingCalls();
  const subscribers = new Set<{ channel: string; listener(payload: unknown[]): void }>();
  onHostMessage((message) => {
    if (message.type === 'answer') requests.settle(message.id, message.answer);
    if (message.type !== 'event') return;
    // Walks a copy, so a listener may subscribe or unsubscribe during delivery without altering
    // the round under way.
    for (const { channel, listener } of [...subscribers])
      if (channel === message.channel) listener(message.payload);
  });
  return {
    versions: settings.versions,
    request: (channel, args) => requests.call((id) => postToHost({ type: 'request', id, channel, args })),
    send: (channel, args) => postToHost({ type: 'message', channel, args }),
    subscribe(channel, listener) {
      // A new object for each subscription, so the same listener can be subscribed twice to a
      // channel and each one ended separately.
      const subscriber = { channel, listener };
      subscribers.add(subscriber);
      return () => void subscribers.delete(subscriber);
    },
  };
}

/** Runs the real bridge's members on behalf of the page's world. */
export function serveBridge(): void {
  const members = new Map(Object.entries(createPageBridge(createTransport())));
  const subscriptions = new Map<number, Unsubscribe>();

  function run(name: string, args: unknown[]) {
    const member = members.get(name);
    if (!member) throw new Error(`The bridge has no member "${name}"`);
    return Reflect.apply(member, undefined, args);
  }

  // Awaiting inside the `try` catches a rejection as well as a direct throw. Both become a message
  // text, which can cross between the worlds where a function or class could not.
  async function answer(member: string, args: unknown[]) {
    try {
      return { value: await run(member, args) };
    } catch (error) {
      return { error: error instanceof Error ? error.message : String(error) };
    }
  }

  toBridge.listen(async (message) => {
    switch (message.type) {
      case 'call': {
        const outcome = await answer(message.member, message.args);
        if (message.id !== undefined) toPage.post({ type: 'answer', id: message.id, answer: outcome });
        return;
      }
      case 'subscribe': {
        const forward = (...payload: unknown[]) => toPage.post({ type: 'event', id: message.id, payload });
        // The member receives `forward` as its callback and returns the function that ends the
        // subscription, kept here under the page's id.
        subscriptions.set(message.id, run(message.member, [forward]));
        return;
      }
      case 'unsubscribe':
        subscriptions.get(message.id)?.();
        subscriptions.delete(message.id);
    }
  });
}
