import { useState } from 'react';

/** What a field shows: the user's entry until the record holds the same, and then the record again. */
export function useLocalText(stored: string) {
  const [local, setLocal] = useState<string | null>(null);
  if (local === stored) setLocal(null);
  return [local ?? stored, setLocal] as const;
}
