import { postToHost } from './host-link';

/** Keeps the host told of the window's focus and colour scheme, and of when its size has changed. */
export function reportWindowState(): void {
  const darkMode = matchMedia('(prefers-color-scheme: dark)');
  let focused = false;
  function report(): void {
    focused = document.hasFocus();
    postToHost({ type: 'state', focused, dark: darkMode.matches });
  }
  function reportMissedFocus(): void {
    if (!focused && document.hasFocus()) report();
  }
  // Focus that moves into a frame blurs the window too; a moment later the document has it again.
  for (const name of ['load', 'focus', 'blur', 'resize'])
    window.addEventListener(name, () => setTimeout(report));
  // If the focus of an opening window is missed, it counts as unattended, and notifies of the chat in plain view.
  for (const name of ['pointerdown', 'keydown'])
    window.addEventListener(name, reportMissedFocus, { capture: true });
  darkMode.addEventListener('change', report);
  report();
}
