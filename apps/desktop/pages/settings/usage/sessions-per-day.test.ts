/*
 * Checks how sessions are spread over local days, with the clock fixed at 31 March 2026 so that
 * the window runs from 2 to 31 March.
 */
import { expect, test } from 'vitest';
import { computeSessionsPerDay } from './sessions-per-day';

const march = (day: number, hour = 12) => new Date(2026, 2, day, hour).getTime();

test('a session counts once on each of its days, within the last thirty', () => {
  const { bars, activeDays } = computeSessionsPerDay(
    [
      { createdAt: march(30), lastMessageAt: march(31) },
      { createdAt: march(31, 1), lastMessageAt: march(31, 23) },
      { createdAt: march(1), lastMessageAt: march(1) },
      { createdAt: null, lastMessageAt: 0 },
    ],
    march(31),
  );
  // The first session counts on the 30th and the 31st, the second once on the 31st. 1 March is one
  // day too early, and the stamp without times counts nowhere.
  expect(bars.map(({ count }) => count)).toEqual([...Array(28).fill(0), 1, 2]);
  expect(activeDays).toBe(2);
});
