import { localDateFormat } from './local-date-format';
import { useNow } from './use-now';

const DAY = { month: 'short', day: 'numeric' } as const;
const formatDay = localDateFormat(undefined, DAY);
const formatDayOfYear = localDateFormat(undefined, { ...DAY, year: 'numeric' });
const formatTime = localDateFormat(undefined, { dateStyle: 'medium', timeStyle: 'short' });

interface PastDayProps {
  /** What was done then, such as "Found". */
  event: string;
  /** As it is stored. One that nobody can read is left out. */
  time: string | number;
}

/** The day from which a text is, unless that is today. A "tomorrow" in it counts from then. */
export function PastDay({ event, time }: PastDayProps) {
  const now = new Date(useNow());
  const date = new Date(time);
  if (Number.isNaN(date.getTime()) || date.toDateString() === now.toDateString()) return null;
  const format = date.getFullYear() === now.getFullYear() ? formatDay : formatDayOfYear;
  return (
    <time
      dateTime={date.toISOString()}
      title={`${event} on ${formatTime(date)}`}
      className="shrink-0 select-none text-muted-foreground text-xs"
    >
      {format(date)}
    </time>
  );
}
