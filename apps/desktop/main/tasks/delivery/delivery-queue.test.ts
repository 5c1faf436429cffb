import { expect, test, vi } from 'vitest';
import { SignedOutError } from '../../backend/signed-out-error';
import { DeliveryQueue } from './delivery-queue';

function queueThatFailsWith(error: Error) {
  const delivery = {
    name: 'wake',
    pluralName: 'wakes',
    invalidates: [],
    listDue: () => Promise.reject(error),
    identify: vi.fn(),
    canDeliver: vi.fn(),
    deliver: vi.fn(),
    markDispatched: vi.fn(),
    markFailed: vi.fn(),
  };
  return new DeliveryQueue(delivery, vi.fn());
}

test('a tick while nobody is signed in is no failure, and any other fault is', async () => {
  await expect(queueThatFailsWith(new SignedOutError()).tick(new Date())).resolves.toBeUndefined();
  await expect(queueThatFailsWith(new Error('Unreadable')).tick(new Date())).rejects.toThrow('Unreadable');
});
