/*
 * Lets the rest of the window reach the composer by events: text to insert, a request for focus,
 * pasted files, and word that the draft was taken over. The listeners look up the handlers only
 * when an event arrives, so a render with new handlers need not register them again.
 */
import { useEffect } from 'react';
import { PASTE_FILES_EVENT } from '../../keyboard/forward-pasted-files';
import { DRAFT_TAKEN_OVER_EVENT } from '../../stores/session/open-new-chat';
import { useLatest } from '../../ui/use-latest';
import { FOCUS_INPUT_EVENT, INSERT_TEXT_EVENT } from '../composer-events';

interface ExternalInputHandlers {
  onInsertText: (text: string) => void;
  onFocusInput: () => void;
  onPasteFiles: (files: File[]) => void;
  onDraftTakenOver: () => void;
}

export function useComposerExternalInput(handlers: ExternalInputHandlers): void {
  const latest = useLatest(handlers);
  useEffect(() => {
    // One signal serves all four listeners, so a single abort takes them all away.
    const stop = new AbortController();
    const { signal } = stop;
    window.addEventListener(INSERT_TEXT_EVENT, ({ detail }) => latest.current.onInsertText(detail.text), {
      signal,
    });
    window.addEventListener(FOCUS_INPUT_EVENT, () => latest.current.onFocusInput(), { signal });
    window.addEventListener(PASTE_FILES_EVENT, ({ detail }) => latest.current.onPasteFiles(detail.files), {
      signal,
    });
    window.addEventListener(DRAFT_TAKEN_OVER_EVENT, () => latest.current.onDraftTakenOver(), { signal });
    return () => stop.abort();
  }, [latest]);
}
