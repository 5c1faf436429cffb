import { useEffect, useState } from 'react';
import { ipcClient } from '../../bridge-client/ipc-client';
import { ipcDataOr, rpcResponse } from '../../bridge-client/requests';
import { answerOf } from '../actions/task-requests';

/** A ref for the rail's sprite. Tells the main process where it is, so that the floating sprite can dock there. */
export function reportSpriteRect(element: HTMLElement | null): (() => void) | undefined {
  if (!element) return undefined;
  const report = () => {
    const { x, y, width, height } = element.getBoundingClientRect();
    const { round } = Math;
    ipcClient.reportSidebarSpriteRect({
      x: round(x),
      y: round(y),
      width: round(width),
      height: round(height),
    });
  };
  // The rail is fixed, so the sprite moves only when the window or the rail changes size.
  const observer = new ResizeObserver(report);
  for (const box of [document.documentElement, element.closest('aside') ?? element]) observer.observe(box);
  return () => {
    observer.disconnect();
    ipcClient.clearSidebarSpriteRect();
  };
}

/** Whether the sprite has left the rail for its floating window. */
export function useIsSpriteFloating(): boolean {
  const [isFloating, setFloating] = useState<boolean>();
  useEffect(() => {
    void answerOf(rpcResponse('heartbeat.getFloatingSpriteVisibility')).then((answer) =>
      setFloating((pushed) => pushed ?? ipcDataOr(answer, false)),
    );
    return ipcClient.onFloatingSpriteVisibilityChange(setFloating);
  }, []);
  return isFloating ?? false;
}
