/**
 * Like `Intl.DateTimeFormat`, which keeps the time zone that it was made in. This follows the user's, as dates do: it
 * writes their local time as if that were UTC.
 */
export function localDateFormat(
  locale: string | undefined,
  options?: Intl.DateTimeFormatOptions,
): (time: Date | number) => string {
  const format = new Intl.DateTimeFormat(locale, { ...options, timeZone: 'UTC' });
  return (time) => format.format(Number(time) - new Date(time).getTimezoneOffset() * 60_000);
}
