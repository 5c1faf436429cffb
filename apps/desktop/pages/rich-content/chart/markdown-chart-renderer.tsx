/*
 * Draws a parsed chart spec with Recharts. The rows are first copied under prefixed field names,
 * and the axes, the series and the tooltip all refer to fields by those names. Line, area and bar
 * charts have a category axis and one element for each series; a scatter chart has two number axes
 * and takes its points from them. Separate formatters serve the category axis, the scatter axis
 * and the value axis, while the tooltip shows numbers less shortened.
 */
import { type ChartSeries, type ChartSpec, PERCENT_UNIT } from '@ostral/core/charts/chart-spec';
import { formatNumber } from '@ostral/core/tables/cell-format';
import { useMemo } from 'react';
import {
  Area,
  AreaChart,
  type AxisDomain,
  Bar,
  BarChart,
  CartesianGrid,
  type DotItemDotProps,
  Legend,
  Line,
  LineChart,
  ResponsiveContainer,
  Scatter,
  ScatterChart,
  Tooltip,
  type TooltipContentProps,
  XAxis,
  YAxis,
} from 'recharts';
import { formatChartTick, formatPercentage } from './format-chart-tick';
import { nameEachBar } from './name-each-bar';

/**
 * Keyed by the type in the spec. A new type needs an entry here and a case in drawSeries.
 */
const CHARTS = { line: LineChart, area: AreaChart, bar: BarChart, scatter: ScatterChart };
const MARGIN = { top: 20, right: 16, left: 0, bottom: 8 };
const AXIS_STYLE = {
  tick: { fontSize: 12, fill: 'var(--muted-foreground)' },
  axisLine: { stroke: 'var(--foreground-10)' },
  tickLine: false,
};

/** The library hands a row's fields to the elements that it draws, where one called "style" or "ref" is none of theirs. */
const fieldOf = (key: string) => `field ${key}`;

function withOwnFields(row: Record<string, unknown>): Record<string, unknown> {
  // A row { style: 3 } becomes { "field style": 3 }. Each dataKey must therefore go through
  // fieldOf, or the library finds no value.
  return Object.fromEntries(Object.entries(row).map(([key, value]) => [fieldOf(key), value]));
}

function tickFormatter(unit: string | undefined) {
  // A blank that does not break keeps the library from wrapping the unit onto a line of its own.
  const suffix = unit && unit !== PERCENT_UNIT ? `\u00a0${unit}` : '';
  // With the unit "km", 1234 reads "1.23K km". A percentage gets no suffix, because its formatter
  // already adds the sign: 0.256 reads "25.6%".
  return (value: unknown) => formatChartTick(value, unit) + suffix;
}

/** Years lie too close together to be shortened to thousands. */
function pointFormatter(unit: string | undefined) {
  const shorten = tickFormatter(unit);
  // Without a unit 2024 stays "2024", where shortening would give "2.02K". With a unit the number
  // is a quantity, so it is shortened like any other.
  return (value: number) => (!unit && value >= 1000 && value < 10_000 ? String(value) : shorten(value));
}

/** A number on a category axis is a name, such as a year. */
function categoryFormatter(unit: string | undefined) {
  // The year 2024 is written out in full here even if the data holds it as a number.
  return (value: unknown) => (unit ? `${value}\u00a0${unit}` : String(value));
}

function ChartTooltip({
  active,
  label,
  payload,
  xAxis,
  yAxis,
}: TooltipContentProps & Pick<ChartSpec, 'xAxis' | 'yAxis'>) {
  // Draws nothing while the pointer is away from the data.
  if (!active || payload.length === 0) return null;
  const format = (value: unknown, key: unknown) => {
    if (typeof value !== 'number') return String(value);
    // A point of a scatter chart tells its place on both axes.
    const { unit } = key === fieldOf(xAxis.key) ? xAxis : yAxis;
    // Here the number goes to formatNumber instead of the tick formatter, so the reader can get
    // from the tooltip what the axis shortens to "1.23K".
    return unit === PERCENT_UNIT ? formatPercentage(value) : formatNumber(value);
  };
  // The label is compared with undefined, so that a category named 0 still gets its heading.
  return (
    <div className="flex min-w-32 flex-col gap-1 rounded-lg bg-popover-solid px-2.5 py-2 text-xs shadow-medium">
      {label !== undefined && <div className="font-medium">{label}</div>}
      {payload.map(({ name, value, color, dataKey }) => (
        <div key={name} className="flex items-center gap-1.5">
          {color && <span className="size-2 rounded-full" style={{ background: color }} />}
          <span className="text-muted-foreground">{name}</span>
          <span className="ml-auto pl-3 tabular-nums">{format(value, dataKey)}</span>
        </div>
      ))}
    </div>
  );
}

/**
 * Built from the spec's series and not from what the library passes to a legend, so order, names
 * and colours are those of the spec.
 */
function ChartLegend({ series }: { series: ChartSeries[] }) {
  return (
    <div className="flex flex-wrap justify-center gap-x-4 pt-1 text-muted-foreground text-xs">
      {series.map(({ key, label, color }) => (
        <span key={key} className="flex items-center gap-1.5">
          <span className="size-2.5 rounded-[3px]" style={{ background: color }} />
          {label}
        </span>
      ))}
    </div>
  );
}

/** A line needs two neighbours. Values between gaps would not show at all, so they are drawn as dots. */
function drawLoneValues({ data }: ChartSpec, { key, color }: ChartSeries) {
  // A missing field, null and a place before the first or after the last row all count as gaps;
  // zero does not.
  const isGap = (index: number) => (data[index]?.[key] ?? null) === null;
  // For the values null, 5, null, 7, 8 only index 1 is lone: 7 and 8 are neighbours and already
  // form a line. A single value in a chart of one row is lone too.
  const lone = new Set([...data.keys()].filter((at) => !isGap(at) && isGap(at - 1) && isGap(at + 1)));
  // False turns the dots off for a curve that has no lone values.
  if (lone.size === 0) return false;
  // The library asks for a dot at every point, so the others get an empty group.
  return ({ index, cx, cy }: DotItemDotProps) => (
    <g key={index}>{lone.has(index) && <circle cx={cx} cy={cy} r={3} fill={color} />}</g>
  );
}

function drawSeries(spec: ChartSpec, series: ChartSeries) {
  const { key, label, color } = series;
  // Series appear at once, without growing into place at each new drawing.
  const common = { name: label, isAnimationActive: false };
  // Shared by line and area, which differ only in the fill.
  const curve = {
    ...common,
    dataKey: fieldOf(key),
    type: 'monotone',
    stroke: color,
    strokeWidth: 1.5,
    dot: drawLoneValues(spec, series),
    activeDot: { r: 4 },
  } as const;
  switch (spec.type) {
    case 'line':
      return <Line key={key} {...curve} />;
    case 'area':
      return <Area key={key} {...curve} fill={color} fillOpacity={0.08} />;
    case 'bar':
      return <Bar key={key} {...common} dataKey={fieldOf(key)} fill={color} radius={[2, 2, 0, 0]} />;
    case 'scatter':
      // Has no dataKey of its own: a point's place comes from the keys on the two axes.
      return <Scatter key={key} {...common} fill={color} />;
  }
}

export default function MarkdownChartRenderer({ spec, height }: { spec: ChartSpec; height: number }) {
  const { type, xAxis, yAxis, series, data } = spec;
  // Copies the rows only when the data changes, and so hands the library the same array at other
  // renders.
  const rows = useMemo(() => data.map(withOwnFields), [data]);
  const Chart = CHARTS[type];
  // Points have no length that must start at zero, and those of a few years or people would lie on one another.
  const domain: AxisDomain | undefined = type === 'scatter' ? ['auto', 'auto'] : undefined;
  // A scatter chart has one series, whose key goes on the value axis. In the other types each
  // series names its own field, so that axis gets none.
  const scatterKey = type === 'scatter' ? series[0]?.key : undefined;
  // The order of the props on the horizontal axis matters: what nameEachBar returns comes after
  // the common style and can replace it. A legend is drawn only for two or more series.
  return (
    <ResponsiveContainer width="100%" height={height}>
      <Chart data={rows} margin={MARGIN} aria-label={spec.title}>
        <CartesianGrid strokeDasharray="3 3" stroke="var(--foreground-10)" />
        <XAxis
          {...AXIS_STYLE}
          dataKey={fieldOf(xAxis.key)}
          type={type === 'scatter' ? 'number' : 'category'}
          domain={domain}
          name={xAxis.label || xAxis.key}
          {...nameEachBar(spec, AXIS_STYLE.tick)}
          tickFormatter={type === 'scatter' ? pointFormatter(xAxis.unit) : categoryFormatter(xAxis.unit)}
        />
        <YAxis
          {...AXIS_STYLE}
          dataKey={scatterKey && fieldOf(scatterKey)}
          name={yAxis.label || scatterKey}
          domain={domain}
          width="auto"
          tickFormatter={tickFormatter(yAxis.unit)}
        />
        <Tooltip
          cursor={{ fill: 'var(--foreground-5)', stroke: 'none' }}
          content={(props) => <ChartTooltip {...props} xAxis={xAxis} yAxis={yAxis} />}
          isAnimationActive={false}
        />
        {series.length > 1 && <Legend content={<ChartLegend series={series} />} />}
        {series.map((entry) => drawSeries(spec, entry))}
      </Chart>
    </ResponsiveContainer>
  );
}
