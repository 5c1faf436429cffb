/*
 * Sets up the managed browser, the broker that leases it out, and an optional resource bridge. The
 * broker wraps the browser manager and is connected to the session manager, which was built
 * earlier without it. The broker and the browser manager each register their own shutdown.
 */
import { ChromeManager } from '../../chrome/chrome-manager';
import { buildLazyChromeMcpConfig } from '../../chrome/chrome-mcp';
import { ChromeMcpBroker } from '../../chrome/chrome-mcp-broker';
import type { ResourceBridge } from '../../resource-bridge/resource-bridge';
import { maybeStartDesktopResourceBridge } from '../../resource-bridge/start-resource-bridge';
import type { CoreServices } from './core';
import type { SessionGroup } from './sessions';

/** The browsers that are driven from outside: the agent's, and the one a development backend may ask for. */
export function createBrowserServices(services: CoreServices & SessionGroup) {
  const { host, backend, backendFetch, lifecycle, sessionManager } = services;
  const chromeManager = new ChromeManager();
  const chromeBroker = new ChromeMcpBroker(chromeManager, (files) =>
    buildLazyChromeMcpConfig(host.app, files),
  );
  sessionManager.connect({ chromeBroker });
  lifecycle.add({ name: 'the browser leases', stop: () => chromeBroker.shutdown() });
  lifecycle.add({ name: 'the managed browser', stop: () => chromeManager.shutdown() });

  // Filled by the start step, not at construction. It stays undefined if that step has not run or
  // no bridge was started, and the optional call in stop then does nothing.
  let resourceBridge: ResourceBridge | undefined;
  lifecycle.add({
    name: 'the desktop resource bridge',
    start() {
      resourceBridge = maybeStartDesktopResourceBridge(host.app, backend, backendFetch);
    },
    stop: () => resourceBridge?.stop(),
  });
  return { chromeManager, chromeBroker };
}
