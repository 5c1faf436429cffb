import { useEffect, useState } from 'react';

/** What the user has entered for an open request. The form goes away whenever they look at another chat. */
export function useKeptEntry<Entry>(kept: Map<string, Entry>, request: object, initial: () => Entry) {
  // The id alone would not do: some models number their calls anew in each chat.
  const key = JSON.stringify(request);
  const [entry, setEntry] = useState(() => kept.get(key) ?? initial());
  useEffect(() => {
    kept.set(key, entry);
  }, [kept, key, entry]);
  return [entry, setEntry] as const;
}
