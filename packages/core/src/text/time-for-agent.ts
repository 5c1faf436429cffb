/** With the weekday and the zone, since the agent counts days from it, such as "tomorrow". */
export const timeForAgent = (time: Date | number | string): string =>
  new Date(time).toLocaleString('en-US', {
    weekday: 'long',
    year: 'numeric',
    month: 'long',
    day: 'numeric',
    hour: '2-digit',
    minute: '2-digit',
    timeZoneName: 'short',
  });
