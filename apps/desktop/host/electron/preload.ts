// Runs in each page's isolated context, before the page's first script.
import { createPageBridge, readOstralEnv } from '@ostral/contract/bridge/page-bridge';
import { type PageTransport, unwrapAnswer } from '@ostral/contract/bridge/transport';
import { contextBridge, ipcRenderer } from 'electron';
import { MESSAGE_CARRIER, REQUEST_CARRIER } from './carriers';

/**
 * Requests and messages share two carriers and name their channel in the first argument, while
 * events from the host arrive on channels of their own.
 */
const transport: PageTransport = {
  versions: {
    node: process.versions.node,
    chrome: process.versions.chrome,
    shell: `Electron/${process.versions.electron}`,
  },
  request: async (channel, args) => unwrapAnswer(await ipcRenderer.invoke(REQUEST_CARRIER, channel, args)),
  send: (channel, args) => ipcRenderer.send(MESSAGE_CARRIER, channel, args),
  subscribe(channel, listener) {
    // The payload is one array, the single argument after the event. The event stays here, and the
    // same wrapper must be given to off, or the listener would remain.
    const forward = (_event: unknown, payload: unknown[]) => listener(payload);
    ipcRenderer.on(channel, forward);
    return () => void ipcRenderer.off(channel, forward);
  },
};

// Many parts of a page may subscribe to one channel, and Node warns of a leak above ten listeners.
// Zero lifts that limit.
ipcRenderer.setMaxListeners(0);
contextBridge.exposeInMainWorld('ostral', createPageBridge(transport));
contextBridge.exposeInMainWorld('ostralEnv', readOstralEnv(process.env));
