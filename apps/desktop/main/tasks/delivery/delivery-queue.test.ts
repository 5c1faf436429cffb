/*
 * Runs `DeliveryQueue` against a fake delivery that lists two entries and accepts every mark, with
 * each test overriding the members it is about. The tests call `tick` directly and judge it by how
 * its promise settles or by which mocks were called.
 */
import { EventEmitter } from 'node:events';
import { installSystemWakeTracking } from '@ostral/shared/scheduler/background-readiness';
import { expect, onTestFinished, test, vi } from 'vitest';
import { SignedOutError } from '../../backend/signed-out-error';
import { type Delivery, DeliveryQueue } from './delivery-queue';

function createDelivery(members: Partial<Delivery<string>>) {
  const marked = async () => ({ ok: true, status: 200, body: '' });
  return {
    name: 'wake',
    pluralName: 'wakes',
    invalidates: [],
    listDue: async () => ({ kind: 'data' as const, data: ['open', 'finished'] }),
    identify: (id: string) => ({ id }),
    canDeliver: async () => true,
    deliver: vi.fn(),
    markDispatched: vi.fn(marked),
    markFailed: vi.fn(marked),
    ...members,
  };
}

function queueThatFailsWith(error: Error) {
  return new DeliveryQueue(createDelivery({ listDue: () => Promise.reject(error) }), vi.fn());
}

test('a tick while nobody is signed in is no failure, and any other fault is', async () => {
  await expect(queueThatFailsWith(new SignedOutError()).tick(new Date())).resolves.toBeUndefined();
  await expect(queueThatFailsWith(new Error('Unreadable')).tick(new Date())).rejects.toThrow('Unreadable');
});

test('what has to wait, as for a new sign-in, holds up nothing else', async () => {
  // Twelve entries exceed the batch of 10. The first tick lists "0" to "9", which all have to
  // wait, so the second asks for 10 + 10 and reaches "11".
  const due = Array.from({ length: 12 }, (_, index) => `${index}`);
  const delivery = createDelivery({
    listDue: async (_now, limit) => ({ kind: 'data', data: due.slice(0, limit) }),
    canDeliver: async (id) => id === '11',
  });
  const queue = new DeliveryQueue(delivery, vi.fn());
  for (let tick = 0; tick < 2; tick++) await queue.tick(new Date());
  expect(delivery.deliver).toHaveBeenCalledExactlyOnceWith('11');
});

// Last, because readiness is process-wide and stays unsettled for two minutes.
test('just after a wake nothing is delivered, but what is put away has failed already, before it may be taken back', async () => {
  const power = new EventEmitter();
  onTestFinished(() => void power.removeAllListeners());
  installSystemWakeTracking(power);
  power.emit('resume');
  const delivery = createDelivery({
    findObstacle: async (id) => (id === 'finished' ? 'It is finished.' : undefined),
  });
  // "open" has no obstacle and waits because the machine is not ready, without `canDeliver` being
  // asked. "finished" has one, and an obstacle is reported whether or not the machine is ready.
  await new DeliveryQueue(delivery, vi.fn()).tick(new Date());
  expect(delivery.markFailed).toHaveBeenCalledExactlyOnceWith('finished', 'It is finished.');
  expect(delivery.deliver).not.toHaveBeenCalled();
});
