/** Readers take the later time for the newer record, so it has to grow even when the clock was set back. */
export function nextVersion(previous: string | null): string {
  return new Date(Math.max(Date.now(), previous ? Date.parse(previous) + 1 : 0)).toISOString();
}
