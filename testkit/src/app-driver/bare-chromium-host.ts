/*
 * Starts the bare host on Chromium, with the browser arguments its environment gives as JSON.
 */
import { createChromiumHost } from '@ostral/host/chromium/chromium-host';
import { runBareHost } from './bare-host';

const browserArgs = JSON.parse(process.env.OSTRAL_E2E_BROWSER_ARGS ?? '[]');
void runBareHost(import.meta.dirname, (options) => createChromiumHost({ ...options, browserArgs }));
