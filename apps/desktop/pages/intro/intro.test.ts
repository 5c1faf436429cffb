/*
 * Checks the pure arithmetic behind the intro: window size, lap positions, virtual screen and
 * ribbon records. Nothing here needs a canvas or WebGL, since the functions answer with plain
 * numbers. Exact values pin the corner cases, and a walk round the lap covers the places between
 * them.
 */
import { expect, test } from 'vitest';
import { mockWindowSize, readIntroParams } from './intro-params';
import { runnerCamera, virtualScreen } from './track/runner-camera';
import { FLOATS_PER_RECORD, lapPosition, ribbonRecords } from './track/track-geometry';

// The first row takes both insets off the height: 900 - 25 - 70 = 805. In the last one `abc`
// counts as no inset and `40px` as 40.
test.each([
  ['?topInset=25&bottomInset=70', { width: 1440, height: 900 }, { width: 1400, height: 805 }],
  ['', { width: 1280, height: 1200 }, { width: 1280, height: 900 }],
  ['?topInset=abc&bottomInset=40px', { width: 1000, height: 800 }, { width: 1000, height: 760 }],
])('the mock window fits the work area of %j', (search, viewport, size) => {
  expect(mockWindowSize(viewport, readIntroParams(search))).toEqual(size);
});

test('the camera starts on the first straight and goes round without a jump', () => {
  expect(lapPosition(0, 2.5)).toEqual([-205, -130]);
  expect(runnerCamera(0, 0).forward[0]).toBeGreaterThan(0.99);
  expect([1.25, -0.75].map((lap) => lapPosition(lap, 2.5))).toEqual([
    lapPosition(0.25, 2.5),
    lapPosition(0.25, 2.5),
  ]);
  // Lane 2.5 has radius 100 + 12 * 2.5 = 130, so a lap is two straights of 410 and a full circle
  // of 260π.
  const step = (820 + 260 * Math.PI) / 1000;
  for (let index = 0; index < 1000; index++) {
    const [x, z] = lapPosition(index / 1000, 2.5);
    const [nextX, nextZ] = lapPosition((index + 1) / 1000, 2.5);
    expect(Math.hypot(nextX - x, nextZ - z)).toBeCloseTo(step, 3);
  }
  expect([2, 1].map(virtualScreen)).toEqual([
    { width: 1600, height: 800 },
    { width: 1200, height: 1200 },
  ]);
});

test("a line's ends stand in for their missing neighbours", () => {
  const records = [
    ...ribbonRecords([
      [
        [1, 2],
        [3, 4],
      ],
    ]),
  ];
  expect(records).toHaveLength(6 * FLOATS_PER_RECORD);
  // The line has no point before (1, 2), so that point comes first as its own neighbour.
  expect(records.slice(0, FLOATS_PER_RECORD)).toEqual([1, 2, 1, 2, 3, 4, -1]);
  expect(records.slice(-FLOATS_PER_RECORD)).toEqual([1, 2, 3, 4, 3, 4, 1]);
});
