import { sleep } from './delay';

interface RetryOptions {
  /** Defaults to 3. The operation always runs at least once. */
  maxAttempts?: number;
  /** Not asked after the last attempt. Attempts count from 1. */
  shouldRetry?: (error: unknown, attempt: number) => boolean;
  /** Milliseconds to wait after a failed attempt. */
  delay?: number | ((attempt: number) => number);
  /** Names the operation at the call site. */
  label?: string;
}

/** Runs the operation until it succeeds, and throws its last failure unchanged when it never does. */
export async function withRetry<T>(operation: () => Promise<T>, options: RetryOptions = {}): Promise<T> {
  const { maxAttempts = 3, shouldRetry = () => true, delay = 0 } = options;
  for (let attempt = 1; ; attempt++) {
    try {
      return await operation();
    } catch (error) {
      if (attempt >= maxAttempts || !shouldRetry(error, attempt)) throw error;
    }
    const waitMs = typeof delay === 'function' ? delay(attempt) : delay;
    if (waitMs > 0) await sleep(waitMs);
  }
}
