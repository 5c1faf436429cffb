import { parseChartSpec } from '@ostral/core/charts/chart-spec';
import { expect, test } from 'vitest';
import { formatChartTick } from './format-chart-tick';

test('reads the older fields, and refuses a scatter chart of two series', () => {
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
  expect(ticks).toEqual(['1.23K', '-2.5K', '12.3M', '1000K', '0.5', '2024-03', '2024']);
});
