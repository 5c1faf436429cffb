/*
 * Checks how chart specs are read and how their axes are labelled: the older field names, the
 * shortening of numbers and the way in which the names of many bars find room.
 */
import { parseChartSpec } from '@ostral/core/charts/chart-spec';
import { expect, test } from 'vitest';
import { formatChartTick } from './format-chart-tick';
import { nameEachBar } from './name-each-bar';

test('reads the older fields, and refuses a scatter chart of two series', () => {
  // Both charts below are built from these fields and differ only in type, so it is the scatter
  // type with two series that gets the second one refused.
  const older = { xKey: 'month', yKeys: ['a', 'b'], data: [] };
  expect(parseChartSpec(JSON.stringify({ type: 'bar', ...older }))).toMatchObject({
    title: 'Chart',
    xAxis: { key: 'month' },
    series: [{ key: 'a', label: 'a', color: '#BD7D44' }, { key: 'b' }],
  });
  expect(parseChartSpec(JSON.stringify({ type: 'scatter', ...older }))).toBeUndefined();
});

test('shortens only real numbers', () => {
  const ticks = [1234, -2500, 12_345_678, 999_999, 0.5, '2024-03', '2024'].map((value) =>
    formatChartTick(value),
  );
  // Three significant digits are kept, so 12,345,678 gives "12.3M". 999,999 is divided by a
  // thousand before it is rounded, which makes it "1000K" and not "1M". The text "2024" stays
  // whole because it is not a number.
  expect(ticks).toEqual(['1.23K', '-2.5K', '12.3M', '1000K', '0.5', '2024-03', '2024']);
});

test.each([
  ['on several lines', 'Benjamin Okafor', 12, { interval: 0, height: 42 }],
  ['upright where a word has no room', 'Benjamin Okafor', 28, { interval: 0, angle: -90 }],
  ['but for a day, which others tell', '2026-03-01', 28, {}],
])('each bar has its name, %s', (_, name, count, expected) => {
  const data = Array(count).fill({ name });
  const chart = { type: 'bar', xAxis: { key: 'name' }, series: [{ key: 'mark' }], data };
  // The spec is valid, so the parser returns one here.
  const axis = nameEachBar(parseChartSpec(JSON.stringify(chart))!, {});
  expect(axis).toMatchObject(expected);
  // An empty expected object matches any axis. This line is what makes sure that the dates get no
  // interval at all.
  expect('interval' in axis).toBe('interval' in expected);
});
