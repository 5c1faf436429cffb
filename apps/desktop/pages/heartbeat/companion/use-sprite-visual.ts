import { useTick } from '../use-tick';
import type { SpriteVisual } from './companion-sprites';

const IDLE_TURN_MS = 6000;

/** Unread comes first, then running; otherwise the two idle pictures take turns. */
export function useSpriteVisual(
  {
    hasUnread,
    isRunning,
  }: {
    hasUnread: boolean;
    isRunning: boolean;
  },
  idleTurnMs = IDLE_TURN_MS,
): SpriteVisual {
  const tick = useTick(idleTurnMs, !hasUnread && !isRunning);
  if (hasUnread) return 'unread';
  if (isRunning) return 'running';
  return tick % 2 === 0 ? 'idle_1' : 'idle_2';
}
