/*
 * Connects one pane to the shared handset controller and undoes that through the returned
 * function, which also drops an automatic start still waiting.
 */
import type { DictationPane } from '../dictation-pane';
import { playHandsetDialTone } from './handset-audio';
import {
  isHandsetAutoStartPending,
  registerHandsetControls,
  takeHandsetAutoStart,
} from './handset-controller';

const AUTO_START_DELAY_MS = 300;

/** Hands the handset's button to a pane, which starts listening if the handset opened its chat. */
export function bindHandset(pane: DictationPane): () => void {
  function startDictation(): void {
    if (pane.phase !== 'idle') return;
    void playHandsetDialTone();
    pane.start();
  }

  const unregister = registerHandsetControls({
    isDictating: () => pane.phase === 'recording',
    startDictation,
    stopAndSend: () => pane.stop('next'),
    abortDictation: pane.cancel,
  });
  // Only looks at the flag here; it is taken when the timer fires. A pane unbound within 300 ms
  // therefore leaves it for the next one.
  const autoStart = isHandsetAutoStartPending()
    ? setTimeout(() => takeHandsetAutoStart() && startDictation(), AUTO_START_DELAY_MS)
    : undefined;
  return () => {
    clearTimeout(autoStart);
    unregister();
  };
}
