import { onHostMessage, postToHost } from './host-link';
import { reportWindowState } from './window-state';

/** With Control or Command these open the browser's own windows and dialogs: new tab, print, history… */
const BROWSER_SHORTCUTS = new Set('dhjnopstu');

/** Makes a browser window behave as an application's, and tells the host what it cannot see itself. */
export function installWindowBehaviour(): void {
  reportWindowState();
  guardLinks();
  guardKeys();
  hideBrowserFeatures();
  showNotifications();
  // The host takes the resulting prompt as the request to close, and answers it before it shows.
  window.addEventListener('beforeunload', (event) => event.preventDefault());
}

/** Runs `listener` after all of the page's own, for an event that none of them has handled. */
function whenUnhandled<Name extends keyof WindowEventMap>(
  name: Name,
  listener: (event: WindowEventMap[Name]) => void,
): void {
  const last = (event: WindowEventMap[Name]) => {
    if (!event.defaultPrevented) listener(event);
  };
  const moveToEnd = () => {
    window.removeEventListener(name, last);
    window.addEventListener(name, last);
  };
  window.addEventListener(name, moveToEnd, { capture: true });
}

function guardLinks(): void {
  const refuse = (event: Event, url: string) => {
    event.preventDefault();
    postToHost({ type: 'link', url });
  };
  const onClick = (event: MouseEvent) => {
    const link = event.composedPath().find((target) => target instanceof HTMLAnchorElement);
    if (!link?.href || link.hasAttribute('download') || event.button > 1) return;
    const modified = event.ctrlKey || event.metaKey || event.shiftKey || event.button === 1;
    // The browser refuses "file:" before any navigation begins, and would hand other schemes to the system.
    if (modified || link.target === '_blank' || link.origin !== location.origin) refuse(event, link.href);
  };
  whenUnhandled('click', onClick);
  whenUnhandled('auxclick', onClick);
  window.navigation.addEventListener('navigate', (event) => {
    const stays = event.destination.sameDocument || event.downloadRequest !== null;
    if (!stays && event.navigationType !== 'reload') refuse(event, event.destination.url);
  });
}

function guardKeys(): void {
  let capturedKeys: readonly string[] = [];
  onHostMessage((message) => {
    if (message.type === 'control-keys') capturedKeys = message.keys;
  });
  // On macOS, Control edits text.
  const isMac = navigator.platform.startsWith('Mac');
  const [held, other] = isMac ? (['metaKey', 'ctrlKey'] as const) : (['ctrlKey', 'metaKey'] as const);
  const take = (event: KeyboardEvent) => {
    if (!event[held] || event[other] || event.altKey || !capturedKeys.includes(event.key)) return;
    event.preventDefault();
    event.stopImmediatePropagation();
    postToHost({ type: 'control-key', key: event.key });
  };
  if (isMac) whenUnhandled('keydown', take);
  else window.addEventListener('keydown', take, { capture: true });
  whenUnhandled('keydown', (event) => {
    if (event[held] && !event.altKey && BROWSER_SHORTCUTS.has(event.key?.toLowerCase()))
      event.preventDefault();
  });
}

function hideBrowserFeatures(): void {
  // A file dropped where nothing takes it would be opened by the browser.
  for (const name of ['dragover', 'drop'] as const) {
    whenUnhandled(name, (event) => {
      if (event.dataTransfer?.types.includes('Files')) event.preventDefault();
    });
  }
  whenUnhandled('contextmenu', (event) => {
    const onText =
      event.target instanceof Element && event.target.closest('input, textarea, [contenteditable]');
    if (!onText && !getSelection()?.toString()) event.preventDefault();
  });
}

function showNotifications(): void {
  onHostMessage((message) => {
    if (message.type !== 'notify') return;
    const notification = new Notification(message.title, { body: message.body, silent: true });
    for (const name of ['click', 'close', 'error']) {
      notification.addEventListener(name, () => {
        postToHost({ type: 'notification', id: message.id, clicked: name === 'click' });
        notification.close();
      });
    }
  });
}
