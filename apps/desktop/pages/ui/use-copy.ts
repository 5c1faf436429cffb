import { useEffect, useRef, useState } from 'react';

const COPIED_MARK_MS = 2000;

/** Programs that format text take the HTML, and all others the text. */
export async function writeClipboard(text: string | Promise<string>, html?: Promise<string>): Promise<void> {
  if (html === undefined) return navigator.clipboard.writeText(await text);
  return navigator.clipboard.write([new ClipboardItem({ 'text/plain': text, 'text/html': html })]);
}

/** Copies to the clipboard; `copied` stays true for two seconds after a success. `copy` answers whether it worked. */
export function useCopy(failureLog = 'Failed to copy:') {
  const [copied, setCopied] = useState(false);
  const timer = useRef<ReturnType<typeof setTimeout>>(undefined);
  useEffect(() => () => clearTimeout(timer.current), []);

  async function copy(text: string | Promise<string>, html?: Promise<string>): Promise<boolean> {
    try {
      await writeClipboard(text, html);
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
