import { platformServices } from '../../bridge-client/platform-services';
import { reportAppFailure } from '../../stores/app/app-store';
import { useDataStore } from '../../stores/data/data-state';
import { isWaitingForUser } from '../../stores/session/session-list-meta';
import { useSessionStore } from '../../stores/session/session-state';
import { type Unsubscribe, unsubscribeAll, watch } from '../../stores/subscriptions';
import { drawDockBadgeIcon } from './draw-dock-badge';

function badgeCount(): number {
  if (useDataStore.getState().config?.notificationsEnabled === false) return 0;
  const sessions = [...useSessionStore.getState().meta.values()];
  return sessions.filter(
    (session) => !session.isArchived && (isWaitingForUser(session) || (session.hasUnread && !session.hidden)),
  ).length;
}

/** Keeps the dock's unread count current, and draws the badge for the main process, which has no canvas. */
export function initBadge(): Unsubscribe {
  const { notifier } = platformServices;
  let lastCount: number | undefined;
  const emit = () => {
    const count = badgeCount();
    if (count !== lastCount) void notifier.updateBadgeCount(count);
    lastCount = count;
  };
  return unsubscribeAll(
    notifier.onBadgeDraw(({ iconDataUrl, count }) => {
      drawDockBadgeIcon(iconDataUrl, count)
        .then(notifier.setDockIconWithBadge)
        .catch((error: unknown) => reportAppFailure('[Badge] Failed to draw badge', 'drawBadge', error));
    }),
    watch(useSessionStore, (state) => state.meta, emit),
    watch(useDataStore, (state) => state.config?.notificationsEnabled, emit),
  );
}
