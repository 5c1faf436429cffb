/*
 * Draws the bars from computeSessionsPerDay side by side, each as high as its share of the busiest
 * day, with the first and last day of the range below. The same text serves as tooltip and as
 * label for screen readers.
 */
import { WithTooltip } from '../../ui/tooltip';
import type { SessionsPerDay } from './sessions-per-day';
import { formatCount, formatDay } from './usage-format';

/**
 * Holds for days with at least one session; a day without any keeps a height of 0.
 */
const MIN_BAR_PERCENT = 8;

export function SessionsPerDayChart({ bars, rangeStart, rangeEnd }: SessionsPerDay) {
  // The 1 keeps the scale positive when all counts are 0 or there are no bars. With counts 0, 1
  // and 20 the scale is 20 and the heights are 0%, 8% (raised from 5%) and 100%.
  const scale = Math.max(1, ...bars.map(({ count }) => count));
  return (
    // biome-ignore lint/a11y/noNoninteractiveTabindex: the page has no control, and keys scroll it only once it holds the focus
    <figure tabIndex={0} className="rounded-t-xl px-4 py-3.5">
      <figcaption className="mb-3 font-medium text-sm">Sessions per day</figcaption>
      <div className="flex h-24 gap-0.75 border-b">
        {bars.map(({ key, date, count }) => {
          const text = `${formatCount(count, 'session')} — ${formatDay(date)}`;
          return (
            <WithTooltip key={key} content={text}>
              <div
                role="img"
                aria-label={text}
                className="flex flex-1 items-end rounded-t-sm hover:bg-foreground/4"
              >
                <div
                  className="w-full rounded-t-sm bg-accent"
                  style={{ height: `${count && Math.max(MIN_BAR_PERCENT, (count / scale) * 100)}%` }}
                />
              </div>
            </WithTooltip>
          );
        })}
      </div>
      <div className="mt-2 flex justify-between text-muted-foreground text-xs">
        <span>{formatDay(rangeStart)}</span>
        <span>Last {bars.length} days</span>
        <span>{formatDay(rangeEnd)}</span>
      </div>
    </figure>
  );
}
