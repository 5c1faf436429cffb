import { type ReactNode, useEffect } from 'react';
import { platformServices } from '../bridge-client/platform-services';
import { finishDictation } from '../dictation/dictation-pane';
import { keepUnsavedMemories } from '../memory/personal/keep-unsaved-memories';
import { flushDraftSaves, saveTypedText } from '../stores/session/session-drafts';
import { isDoublePress } from '../ui/double-press';
import { ModalRegistryProvider, useModalRegistry } from '../ui/modal-registry';

/** Long speech, or a slow line, takes longer than a page may be silent. */
const DELAY_INTERVAL_MS = 3000;

/**
 * While the application goes on, a request to close the window closes the top dialog instead, and shows what was said but
 * could not be written down. The next request closes the window, also while that is still being written down.
 */
function CloseRequestListener() {
  const modals = useModalRegistry();
  useEffect(() => {
    const { onCloseRequested, confirmCloseWindow, cancelCloseWindow, delayCloseWindow } =
      platformServices.windowControls;
    let writingSince = Number.POSITIVE_INFINITY;

    async function writeDownWords(askedAt: number): Promise<boolean> {
      if (!isDoublePress(writingSince, askedAt)) return true;
      writingSince = Math.min(writingSince, performance.now());
      const delaying = setInterval(() => void delayCloseWindow(), DELAY_INTERVAL_MS);
      const isWrittenDown = await finishDictation().finally(() => clearInterval(delaying));
      writingSince = Number.POSITIVE_INFINITY;
      return isWrittenDown;
    }

    return onCloseRequested(async (isAppEnding) => {
      const askedAt = performance.now();
      if (!isAppEnding && modals.closeTopModal()) return void cancelCloseWindow();
      await saveTypedText();
      const isWrittenDown = await writeDownWords(askedAt);
      flushDraftSaves();
      if (!isAppEnding && !isWrittenDown) return void cancelCloseWindow();
      await keepUnsavedMemories();
      void confirmCloseWindow();
    });
  }, [modals]);
  return null;
}

/** Stands around everything else, since a window that could not start, or has crashed, is closed as well. */
export function CloseRequests({ children }: { children: ReactNode }) {
  return (
    <ModalRegistryProvider>
      <CloseRequestListener />
      {children}
    </ModalRegistryProvider>
  );
}
