/*
 * Starts the bare host on Electron, with its options unchanged.
 */
import { createElectronHost } from '@ostral/host/electron/electron-host';
import { runBareHost } from './bare-host';

void runBareHost(import.meta.dirname, createElectronHost);
