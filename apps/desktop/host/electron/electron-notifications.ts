import { app, Notification, nativeImage } from 'electron';
import type { BadgeFacet, DockFacet, NotificationsFacet } from '../facets/notifications';
import type { FindWindow } from './electron-dialogs';

/** Windows keeps an application's newest ones in its notification centre, and does not tell when one leaves it. */
const CENTRE_SIZE = 20;

export function createElectronNotifications(): NotificationsFacet {
  // A notification that is collected loses its click, so each is kept for as long as the system may show it.
  const onScreen = new Set<Notification>();
  let inCentre: Notification[] = [];
  return {
    isSupported: () => Notification.isSupported(),
    show({ title, body, onClick }) {
      const notification = new Notification({ title, body, silent: true });
      const release = () => onScreen.delete(notification);
      onScreen.add(notification);
      notification.on('failed', release).on('close', ({ reason }) => {
        release();
        if (reason === 'timedOut') inCentre = [...inCentre, notification].slice(-CENTRE_SIZE);
      });
      notification.on('click', () => {
        release();
        onClick?.();
      });
      notification.show();
    },
  };
}

export function createElectronBadge(findWindow: FindWindow): BadgeFacet {
  return {
    setCount: (count) => void app.setBadgeCount(count),
    setOverlayIcon: (windowId, dataUrl, description) =>
      findWindow(windowId)?.setOverlayIcon(
        dataUrl ? nativeImage.createFromDataURL(dataUrl) : null,
        description,
      ),
  };
}

export const dock: DockFacet = {
  setIcon: (icon) =>
    app.dock?.setIcon('path' in icon ? icon.path : nativeImage.createFromDataURL(icon.dataUrl)),
  setBadgeText: (text) => app.dock?.setBadge(text),
};
