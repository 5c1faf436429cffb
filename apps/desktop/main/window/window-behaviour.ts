/*
 * Gives a window its behaviour: how it is first shown, zoom keys, links, recovery from failed
 * loads, and telemetry. `WindowManager` calls these functions straight after creating a window.
 * Each registers its listeners and returns, and any state, such as the reload count, lives in a
 * closure for that one window.
 */
import { parseAllowedExternalUrl } from '@ostral/core/links/external-url';
import type { HostWindow } from '@ostral/host/facets/windows';
import type { Host } from '@ostral/host/host';
import { getSetting } from '@ostral/shared/config/settings';
import { windowLog } from '@ostral/shared/logging/logger';
import { recordEventSpan } from '../telemetry/event-span';
import { buildContextMenu } from './context-menu';
import type { Zoom } from './zoom';

const POST_SHOW_REPORT_MS = 500;
const RELOAD_DELAY_MS = 1000;
const MAX_RELOADS = 5;
/**
 * Measured from the previous failure, not from the first of a series.
 */
const RELOADS_FORGOTTEN_MS = 60_000;

export interface LaunchFlags {
  /** Shows the window without taking the focus. */
  silentLaunch?: boolean;
  /** Leaves the window hidden. */
  deferShow?: boolean;
}

export function showWhenReady(
  { app }: Host,
  window: HostWindow,
  { silentLaunch = false, deferShow = false }: LaunchFlags,
): void {
  const showMethod = silentLaunch ? 'showInactive' : 'show';
  // Deferring wins over a silent launch when both flags are set.
  const method = deferShow ? 'defer' : showMethod;
  function report(): void {
    // The window may have been destroyed between being shown and this delayed report.
    if (window.isDestroyed()) return;
    const focused = window.isFocused();
    windowLog.info(
      `[window] ready-to-show: method=${method} focused=${focused} silentLaunch=${silentLaunch}`,
    );
    recordEventSpan('window.post-show-focus', {
      'window.show_method': method,
      'window.focused_after_show': focused,
      'window.silent_launch': silentLaunch,
      'window.deferred_show': deferShow,
      'os.platform': app.platform,
    });
  }
  window.on('readyToShow', () => {
    // Set before the window is shown, so that the page does not visibly change its size
    // afterwards.
    window.setZoomFactor(getSetting('zoomLevel'));
    if (method !== 'defer') window[method]();
    // `unref` keeps the pending report from holding the process open.
    setTimeout(report, POST_SHOW_REPORT_MS).unref();
  });
}

/** On macOS the application menu has these shortcuts, where there is one. */
export function handleZoomKeys(
  { app, menus }: Host,
  window: HostWindow,
  { zoomIn, zoomOut, zoomReset }: Zoom,
): void {
  // On macOS without an application menu nothing else would handle these keys, so they are
  // captured here.
  if (app.platform === 'darwin' && menus) return;
  // Many keyboards have "=" and "+" on one key, and "-" and "_" on another, so zooming works with
  // or without Shift.
  const actions: Record<string, () => void> = {
    '=': zoomIn,
    '+': zoomIn,
    '-': zoomOut,
    _: zoomOut,
    0: zoomReset,
  };
  window.captureControlKeys(Object.keys(actions), (key) => actions[key]?.());
}

/** The host keeps the window on the application's own pages. Web and mail links go to the system instead. */
export function handleLinks({ app, shell, menus }: Host, window: HostWindow): void {
  // The check is needed although the context menu makes its own, because `linkRefused` passes on
  // whatever address the page tried to open. One that is not allowed is dropped silently.
  function openLink(url: string): void {
    if (parseAllowedExternalUrl(url))
      shell.openExternal(url).catch((error) => windowLog.warn('Failed to open link:', error));
  }
  window.on('linkRefused', openLink);
  menus?.setContextMenu(window.id, (request) =>
    buildContextMenu(request, { canInspect: !app.isPackaged, openLink }),
  );
}

/** A page that did not load, or that crashed, leaves an empty window. */
export function retryFailedLoads({ app, dialogs }: Host, window: HostWindow): void {
  let reloads = 0;
  let lastFailureAt = 0;
  function retry(description: string): void {
    if (Date.now() - lastFailureAt > RELOADS_FORGOTTEN_MS) reloads = 0;
    lastFailureAt = Date.now();
    // Compares before it increments, so failures in quick succession see 0 to 4 and reload, and
    // the sixth sees 5 and gets the dialog.
    if (reloads++ < MAX_RELOADS) {
      setTimeout(() => window.reload(), RELOAD_DELAY_MS).unref();
      return;
    }
    // The window is destroyed once the dialog is answered, and `finally` does so even if the
    // dialog itself fails.
    void dialogs
      .showMessageBox({
        type: 'error',
        message: `${app.getName()} could not load its window.`,
        detail: `${description}\n\nStart it again. If this keeps happening, reinstall it.`,
        buttons: ['OK'],
      })
      .finally(() => window.destroy());
  }
  window.on('loadFailed', ({ code, description }) => {
    windowLog.warn('Failed to load renderer:', code, description);
    retry(description);
  });
  window.on('crashed', ({ reason }) => retry(`Its page has crashed (${reason}).`));
}

/**
 * Only records. Reloading after a crash is up to `retryFailedLoads`, which listens to the same
 * event.
 */
export function reportCrashesAndHangs(window: HostWindow, workspaceId: string): void {
  const attributes = { 'workspace.id': workspaceId, 'window.web_contents_id': window.id };
  window.on('crashed', ({ reason, exitCode }) =>
    recordEventSpan(
      'window.renderer_crashed',
      { ...attributes, 'crash.reason': reason, 'crash.exit_code': exitCode },
      new Error(`Renderer ${reason} (exit ${exitCode})`),
    ),
  );
  window.on('unresponsive', () =>
    recordEventSpan('window.unresponsive', attributes, new Error('Window became unresponsive')),
  );
  window.on('responsive', () => recordEventSpan('window.responsive', attributes));
}
