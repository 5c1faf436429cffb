import { useEffect, useState } from 'react';

const SEEN_AFTER_MS = 2500;

/** Whether a brief has arrived since the first render, and has not yet stood open long enough to be noticed. */
export function useIsNewBrief(generatedAt: string | null, isOpen: boolean): boolean {
  const [seen, setSeen] = useState(generatedAt);
  const pending = generatedAt === seen ? null : generatedAt;
  useEffect(() => {
    if (!pending || !isOpen) return;
    const timer = setTimeout(() => setSeen(pending), SEEN_AFTER_MS);
    return () => clearTimeout(timer);
  }, [pending, isOpen]);
  return Boolean(pending);
}
