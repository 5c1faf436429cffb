/** Of a slow line, such as a hotel's. */
const BYTES_PER_SECOND = 50_000;

/** How long files may be on their way, beyond what a request takes without them. */
export function uploadTimeMs(...sizes: number[]): number {
  const bytes = sizes.reduce((total, size) => total + size, 0);
  return Math.floor(bytes / BYTES_PER_SECOND) * 1000;
}
