/*
 * Checks with a fake Notification class which notifications can still be clicked after a garbage
 * collection. The test holds them through weak references, so a click arrives where the code under
 * test has kept the object alive.
 */
import { EventEmitter } from 'node:events';
import { setTimeout } from 'node:timers/promises';
import { setFlagsFromString } from 'node:v8';
import { runInNewContext } from 'node:vm';
import { expect, test, vi } from 'vitest';
import { createElectronNotifications } from './electron-notifications';

const shown: WeakRef<EventEmitter>[] = [];

vi.mock('electron', () => ({
  Notification: class extends EventEmitter {
    show() {
      shown.push(new WeakRef(this));
    }
  },
}));

// The flag comes before the new context, since gc is a global that a context receives when it is
// created.
setFlagsFromString('--expose-gc');
const collectGarbage: () => void = runInNewContext('gc');

test('a notification keeps its click in the notification centre, until newer ones have pushed it out', async () => {
  const notifications = createElectronNotifications();
  const clicks: string[] = [];
  function show(title: string, reason: string) {
    notifications.show({ title, body: '', onClick: () => clicks.push(title) });
    shown.at(-1)?.deref()?.emit('close', { reason });
  }
  async function clickAll() {
    // A turn of the event loop must pass first, because a WeakRef keeps its target alive until the
    // job that created or read it has ended.
    await setTimeout();
    collectGarbage();
    for (const notification of shown) notification.deref()?.emit('click');
    // Emptying the list lets each round report its own clicks.
    return clicks.splice(0);
  }
  show('dismissed', 'userCanceled');
  show('old', 'timedOut');
  expect(await clickAll()).toEqual(['old']);
  // Together with 'old' these make 21 kept notifications, which are cut to the newest 20, so 'old'
  // goes.
  for (let count = 0; count < 20; count++) show('new', 'timedOut');
  expect(await clickAll()).toEqual(Array(20).fill('new'));
});
