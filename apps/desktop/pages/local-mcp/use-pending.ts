import { useState } from 'react';

/** Whether the work that was handed to `track` still runs. */
export function usePending() {
  const [pending, setPending] = useState(false);

  async function track(work: Promise<unknown>): Promise<void> {
    setPending(true);
    try {
      await work;
    } finally {
      setPending(false);
    }
  }

  return [pending, track] as const;
}
