/**
 * Words the time left until an expiry in its largest fitting unit, rounded down, so that it does
 * not promise more than remains.
 */
const MINUTES_PER_DAY = 24 * 60;

export function formatWatcherExpiry(expiresAt: string, now: number): string {
  const expiry = new Date(expiresAt);
  const minutes = Math.floor((expiry.getTime() - now) / 60_000);
  // Written as a negation so that NaN, which an unreadable date gives, ends here too. With
  // "minutes < 1" it would fall through every comparison below.
  if (!(minutes >= 1)) return 'expiring now';
  if (minutes < 60) return `expires in ${minutes}m`;
  if (minutes < MINUTES_PER_DAY) return `expires in ${Math.floor(minutes / 60)}h`;

  // Days go by the clock on the wall, which daylight saving moves.
  const clockShift = new Date(now).getTimezoneOffset() - expiry.getTimezoneOffset();
  // Over a spring change, noon to noon two days later is only 47 hours: 2820 minutes plus a shift
  // of 60 make 2880, so 2 days. In autumn the shift is negative and could turn 1440 minutes into 0
  // days, hence the minimum of 1.
  const days = Math.max(1, Math.floor((minutes + clockShift) / MINUTES_PER_DAY));
  if (days < 30) return `expires in ${days}d`;
  return days < 360
    ? `expires in ${Math.floor(days / 30)}mo`
    : `expires in ${Math.max(1, Math.floor(days / 365))}y`;
}
