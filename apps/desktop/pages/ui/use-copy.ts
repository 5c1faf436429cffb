import { useEffect, useRef, useState } from 'react';

const COPIED_MARK_MS = 2000;

/** Copies to the clipboard; `copied` stays true for two seconds after a success. A failure is only logged. */
export function useCopy(failureLog = 'Failed to copy:') {
  const [copied, setCopied] = useState(false);
  const timer = useRef<ReturnType<typeof setTimeout>>(undefined);
  useEffect(() => () => clearTimeout(timer.current), []);

  async function copy(text: string): Promise<void> {
    try {
      await navigator.clipboard.writeText(text);
      setCopied(true);
      clearTimeout(timer.current);
      timer.current = setTimeout(() => setCopied(false), COPIED_MARK_MS);
    } catch (error) {
      console.error(failureLog, error);
    }
  }

  return { copied, copy };
}
