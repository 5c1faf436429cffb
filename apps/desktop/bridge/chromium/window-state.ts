import { postToHost } from './host-link';

const FOCUS_CHECK_MS = 1000;

/** Keeps the host told of the window's focus and colour scheme, and of when its size has changed. */
export function reportWindowState(): void {
  const darkMode = matchMedia('(prefers-color-scheme: dark)');
  let focused = false;
  function report(): void {
    focused = document.hasFocus();
    postToHost({ type: 'state', focused, dark: darkMode.matches });
  }
  // Focus that moves into a frame blurs the window too; a moment later the document has it again.
  for (const name of ['load', 'focus', 'blur', 'resize'])
    window.addEventListener(name, () => setTimeout(report));
  // The focus of an opening window can come without an event. It would count as unattended, and notify of the chat in
  // plain view.
  setInterval(() => document.hasFocus() !== focused && report(), FOCUS_CHECK_MS);
  darkMode.addEventListener('change', report);
  report();
}
