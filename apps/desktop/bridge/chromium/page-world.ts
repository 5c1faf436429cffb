// Runs in the page's own world: the two globals, whose members forward to the isolated world.
import type { MemberKind } from '@ostral/contract/bridge/member-kinds';
import { BRIDGE_MEMBERS } from '@ostral/contract/bridge/members';
import { isOwnPage, settings } from './bridge-settings';
import { PendingCalls } from './pending-calls';
import { toBridge, toPage } from './world-link';

type Callback = (...payload: unknown[]) => void;

function exposeBridge(): void {
  const calls = new PendingCalls();
  const callbacks = new Map<number, Callback>();
  let lastSubscriptionId = 0;

  // An event whose subscription has ended finds no callback and is dropped.
  toPage.listen((message) => {
    if (message.type === 'answer') calls.settle(message.id, message.answer);
    else callbacks.get(message.id)?.(...message.payload);
  });

  // Cloning here makes an argument that cannot cross fail the call. The event would drop it silently.
  const call = (member: string, args: unknown[], id?: number) =>
    toBridge.post({ type: 'call', id, member, args: structuredClone(args) });

  const forwarders: Record<MemberKind, (member: string) => unknown> = {
    // `PendingCalls` supplies the id under which the answer will come back.
    call:
      (member) =>
      (...args: unknown[]) =>
        calls.call((id) => call(member, args, id)),
    // Sent without an id, so no answer is posted and the caller has nothing to await.
    message:
      (member) =>
      (...args: unknown[]) =>
        call(member, args),
    subscription: (member) => (callback: Callback) => {
      const id = ++lastSubscriptionId;
      // Stored before the subscription is posted, since events are dispatched synchronously and a
      // first one could arrive during the post.
      callbacks.set(id, callback);
      toBridge.post({ type: 'subscribe', id, member });
      return () => {
        // `delete` returns true only the first time, so ending a subscription twice posts one
        // message.
        if (callbacks.delete(id)) toBridge.post({ type: 'unsubscribe', id });
      };
    },
    // Answered in this world without a message. Each call gives a new copy, so a change made by
    // the page does not reach the settings.
    local: () => () => ({ ...settings.versions }),
  };

  const members = Object.entries(BRIDGE_MEMBERS).map(([name, { kind }]) => [name, forwarders[kind](name)]);
  // Properties defined this way cannot be reassigned or redefined, and freezing keeps the members
  // themselves from being replaced.
  Object.defineProperties(window, {
    ostral: { value: Object.freeze(Object.fromEntries(members)) },
    ostralEnv: { value: Object.freeze(settings.env) },
  });
}

if (isOwnPage) exposeBridge();
