/*
 * Starts the application on the Chromium host, with options read from this module's own folder.
 */
import { createChromiumHost } from '@ostral/host/chromium/chromium-host';
import { readHostOptions } from './host-options';
import { launchWithHeadStart } from './launch-with-head-start';

void launchWithHeadStart(
  createChromiumHost({ ...readHostOptions(import.meta.dirname), opensFirstWindowEarly: true }),
);
