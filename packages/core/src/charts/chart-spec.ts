/*
 * Reads the JSON text of a chart block into a complete chart description, or undefined where no
 * chart can be drawn from it. Older field names are first rewritten to the current shape, so the
 * checks and defaults after that deal with one shape only.
 */
import { isRecord } from '../json/is-record';
import { optionalString } from '../json/loose-values';
import { parseJsonObject } from '../json/parse-json-object';

/** Of a fraction, as the percent columns of tables take it. */
export const PERCENT_UNIT = 'percent';

const CHART_TYPES = ['line', 'area', 'bar', 'scatter'] as const;
const CHART_PALETTE = ['#BD7D44', '#547388', '#5F665D', '#AD6B50'];

interface ChartAxis {
  label?: string;
  unit?: string;
}

export interface ChartSeries {
  key: string;
  label: string;
  color: string;
}

export interface ChartSpec {
  type: (typeof CHART_TYPES)[number];
  title: string;
  xAxis: ChartAxis & { key: string };
  yAxis: ChartAxis;
  series: ChartSeries[];
  data: Record<string, unknown>[];
}

/** Rewrites the older `xKey`, `xLabel`, `yKeys` and `yKey` fields, which stored chats still hold. */
function normalizeChartSpec({
  xKey,
  xLabel,
  yKeys,
  yKey,
  ...spec
}: Record<string, unknown>): Record<string, unknown> {
  // A `yKeys` array wins over `yKey`. Both count only where `series` is absent, since the current
  // fields take precedence below.
  const legacyKeys: unknown[] = Array.isArray(yKeys) ? yKeys : [yKey].filter(optionalString);
  return {
    ...spec,
    xAxis: spec.xAxis ?? { key: xKey, label: xLabel },
    series: spec.series ?? legacyKeys.map((key) => ({ key })),
  };
}

function readAxis(axis: unknown): ChartAxis {
  return isRecord(axis) ? { label: optionalString(axis.label), unit: optionalString(axis.unit) } : {};
}

function readSeries(entry: unknown, index: number): ChartSeries {
  const { key = '', label, color } = isRecord(entry) ? entry : {};
  return {
    key: String(key),
    label: optionalString(label) || String(key),
    color: optionalString(color) || (CHART_PALETTE[index % CHART_PALETTE.length] ?? ''),
  };
}

/** The chart that a block describes, with every default filled in. */
export function parseChartSpec(text: string): ChartSpec | undefined {
  // Text that gives no object becomes an empty one, which the missing type then rejects.
  const {
    type: typeName,
    title,
    xAxis,
    yAxis,
    series,
    data,
  } = normalizeChartSpec(parseJsonObject(text) ?? {});
  const type = CHART_TYPES.find((known) => known === typeName);
  const key = isRecord(xAxis) && optionalString(xAxis.key);
  if (!type || !key || !Array.isArray(series) || !Array.isArray(data)) return undefined;
  // A scatter chart takes exactly one series, the other types one or more.
  if (series.length === 0 || (type === 'scatter' && series.length > 1)) return undefined;
  return {
    type,
    title: optionalString(title) || 'Chart',
    xAxis: { key, ...readAxis(xAxis) },
    yAxis: readAxis(yAxis),
    series: series.map(readSeries),
    data: data.filter(isRecord),
  };
}
