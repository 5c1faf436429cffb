import { platformServices } from '../../bridge-client/platform-services';
import { reportAppFailure } from '../../stores/app/app-store';
import { useDataStore } from '../../stores/data/data-state';
import { type Unsubscribe, unsubscribeAll, watch } from '../../stores/subscriptions';
import { drawDockBadgeIcon } from './draw-dock-badge';

/** The same in every window, since they share one badge. */
function badgeCount(): number {
  const { config, workspaceNews } = useDataStore.getState();
  if (config?.notificationsEnabled === false) return 0;
  return workspaceNews.reduce((count, { waiting, unread }) => count + waiting + unread, 0);
}

/** Keeps the dock's count current, and draws the badge for the main process, which has no canvas. */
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
    watch(useDataStore, (state) => state.workspaceNews, emit),
    watch(useDataStore, (state) => state.config?.notificationsEnabled, emit),
  );
}
