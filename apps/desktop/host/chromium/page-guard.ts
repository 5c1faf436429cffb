import { isSamePage } from '../page-server';
import type { AppWindow } from './app-window';

interface PageGuardListeners {
  onLoaded(): void;
  onCloseAttempt(): void;
  onLinkRefused(url: string): void;
}

/**
 * Keeps a window on its page. The browser has one hook before a document goes: the prompt that the bridge's
 * `beforeunload` listener asks for. A prompt that no navigation led to is therefore an attempt to close.
 */
export function guardPage(window: AppWindow, listeners: PageGuardListeners): void {
  const { session, targetId, pageUrl } = window;
  let destination: string | undefined;
  let showsPage = false;
  let hasLoaded = false;

  session.on('Page.frameRequestedNavigation', ({ frameId, url, disposition }) => {
    if (frameId === targetId && disposition === 'currentTab') destination = url;
  });
  session.on('Page.frameStartedNavigating', ({ frameId, url, navigationType }) => {
    if (frameId === targetId) destination = /sameDocument/i.test(navigationType) ? undefined : url;
  });
  session.on('Page.frameStoppedLoading', ({ frameId }) => {
    if (frameId === targetId) destination = undefined;
  });

  session.on('Page.javascriptDialogOpening', ({ type }) => {
    if (type !== 'beforeunload') return;
    const url = destination;
    destination = undefined;
    const reloads = url !== undefined && isSamePage(url, pageUrl);
    session.post('Page.handleJavaScriptDialog', { accept: reloads });
    if (url === undefined) listeners.onCloseAttempt();
    else if (!reloads) listeners.onLinkRefused(url);
  });

  session.on('Page.frameNavigated', ({ frame }) => {
    if (frame.id !== targetId) return;
    const leftPage = showsPage;
    showsPage = isSamePage(frame.url, pageUrl);
    // What needs no request, as "about:blank" does, cannot be refused beforehand.
    if (leftPage && !showsPage && !frame.url.startsWith('chrome-error:'))
      session.post('Page.navigate', { url: pageUrl });
  });

  session.on('Page.loadEventFired', () => {
    if (!showsPage) return;
    // Without this, "back" would lead to the blank page that the window began with.
    if (!hasLoaded) session.post('Page.resetNavigationHistory');
    hasLoaded = true;
    // The browser skips the prompt in a document that the user has never touched.
    session.post('Runtime.evaluate', { expression: '', userGesture: true });
    listeners.onLoaded();
  });

  session.on('Page.windowOpen', ({ url }) => listeners.onLinkRefused(url));
  window.on('navigationRefused', listeners.onLinkRefused);
}
