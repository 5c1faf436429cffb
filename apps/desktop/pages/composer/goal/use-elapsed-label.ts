import { useEffect, useState } from 'react';

/** "45s", "12m" or "2h 5m" since a timestamp, kept current. Nothing without a readable one. */
export function useElapsedLabel(since: string | number | undefined): string | undefined {
  const [now, setNow] = useState(Date.now);
  useEffect(() => {
    if (!since) return;
    const timer = setInterval(() => setNow(Date.now()), 1000);
    return () => clearInterval(timer);
  }, [since]);

  const seconds = Math.max(0, Math.floor((now - new Date(since ?? Number.NaN).getTime()) / 1000));
  if (Number.isNaN(seconds)) return undefined;
  const minutes = Math.floor(seconds / 60);
  if (minutes === 0) return `${seconds}s`;
  return minutes < 60 ? `${minutes}m` : `${Math.floor(minutes / 60)}h ${minutes % 60}m`;
}
