import { app, Notification, nativeImage } from 'electron';
import type { BadgeFacet, DockFacet, NotificationsFacet } from '../facets/notifications';
import type { FindWindow } from './electron-dialogs';

export function createElectronNotifications(): NotificationsFacet {
  // A notification that is collected while on screen loses its click.
  const onScreen = new Set<Notification>();
  return {
    isSupported: () => Notification.isSupported(),
    show({ title, body, onClick }) {
      const notification = new Notification({ title, body, silent: true });
      const release = () => onScreen.delete(notification);
      onScreen.add(notification);
      notification.on('close', release).on('failed', release);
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
