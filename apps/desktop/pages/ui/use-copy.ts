import { useEffect, useRef, useState } from 'react';

const COPIED_MARK_MS = 2000;

/** Copies to the clipboard; `copied` stays true for two seconds after a success. `copy` answers whether it worked. */
export function useCopy(failureLog = 'Failed to copy:') {
  const [copied, setCopied] = useState(false);
  const timer = useRef<ReturnType<typeof setTimeout>>(undefined);
  useEffect(() => () => clearTimeout(timer.current), []);

  async function copy(text: string): Promise<boolean> {
    try {
      await navigator.clipboard.writeText(text);
      setCopied(true);
      clearTimeout(timer.current);
      timer.current = setTimeout(() => setCopied(false), COPIED_MARK_MS);
      return true;
    } catch (error) {
      console.error(failureLog, error);
      return false;
    }
  }

  return { copied, copy };
}
