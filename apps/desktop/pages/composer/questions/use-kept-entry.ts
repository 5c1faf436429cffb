import { useEffect, useState } from 'react';

/** What the user has entered for an open request. The form goes away whenever they look at another chat. */
export function useKeptEntry<Entry>(kept: Map<string, Entry>, requestId: string, initial: () => Entry) {
  const [entry, setEntry] = useState(() => kept.get(requestId) ?? initial());
  useEffect(() => {
    kept.set(requestId, entry);
  }, [kept, requestId, entry]);
  return [entry, setEntry] as const;
}
