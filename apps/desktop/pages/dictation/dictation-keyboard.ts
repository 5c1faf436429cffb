import type { DictationPane } from './dictation-pane';
import { matchesDictationShortcut, NO_ALT_SIDES, trackAltSides } from './dictation-shortcut';

const HOLD_MS = 220;

/** The panes that listen in this window, oldest first. */
const panes = new Set<DictationPane>();

/** The pane that is recording, or else the newest: a popover's composer comes before the one under it. */
function shortcutOwner(): DictationPane | undefined {
  return [...panes].find(({ phase }) => phase === 'recording') ?? [...panes].at(-1);
}

function swallow(event: Event): void {
  event.preventDefault();
  event.stopImmediatePropagation();
}

/** A short press of the shortcut toggles dictation; holding it records until the release. */
export function bindDictationShortcut(pane: DictationPane): () => void {
  let altSides = NO_ALT_SIDES;
  let press: { code: string; isHold: boolean } | undefined;
  let holdTimer: ReturnType<typeof setTimeout> | undefined;

  function endPress(): void {
    clearTimeout(holdTimer);
    if (press?.isHold) pane.stop();
    press = undefined;
  }

  function onKeyDown(event: KeyboardEvent): void {
    altSides = trackAltSides(altSides, event);
    // Nothing is typed while the shortcut is held.
    if (
      !press &&
      (shortcutOwner() !== pane || !matchesDictationShortcut(event, pane.options().shortcut, altSides))
    )
      return;
    swallow(event);
    if (press || pane.phase === 'starting' || pane.phase === 'transcribing') return;
    const started = { code: event.code, isHold: false };
    press = started;
    if (pane.phase !== 'idle') return;
    holdTimer = setTimeout(() => {
      started.isHold = true;
      pane.start();
    }, HOLD_MS);
  }

  function onKeyUp(event: KeyboardEvent): void {
    altSides = trackAltSides(altSides, event);
    // macOS reports no release of a key that goes up while Command is down.
    if (!press || (event.code !== press.code && event.key !== 'Meta')) return;
    swallow(event);
    if (!press.isHold) pane.toggle();
    endPress();
  }

  function onBlur(): void {
    altSides = NO_ALT_SIDES;
    endPress();
  }

  const stop = new AbortController();
  const { signal } = stop;
  window.addEventListener('keydown', onKeyDown, { capture: true, signal });
  window.addEventListener('keyup', onKeyUp, { capture: true, signal });
  window.addEventListener('blur', onBlur, { signal });
  panes.add(pane);
  return () => {
    stop.abort();
    clearTimeout(holdTimer);
    panes.delete(pane);
  };
}
