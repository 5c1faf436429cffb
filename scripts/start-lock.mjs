import { createHash } from 'node:crypto';
import { mkdirSync, rmSync } from 'node:fs';
import { connect, createServer } from 'node:net';
import { root } from './install.mjs';

// Relative to the repository, because the system cuts long socket paths short.
const path =
  process.platform === 'win32'
    ? `\\\\.\\pipe\\ostral-start-${createHash('sha256').update(root).digest('hex').slice(0, 16)}`
    : 'node_modules/.ostral-start';

/** Whether the application runs from this folder, or is being built there. Its files must then stay as they are. */
export function isRunningFromHere() {
  return new Promise((resolve) => {
    const socket = connect(path)
      .on('error', () => resolve(false))
      .on('connect', () => {
        socket.destroy();
        resolve(true);
      });
  });
}

/** Until this process ends, others see that the application runs from here. */
export function announceRunning() {
  if (process.platform !== 'win32') {
    mkdirSync('node_modules', { recursive: true });
    rmSync(path, { force: true });
  }
  // Without it the next start could build under the application, which is no reason not to open it.
  createServer((socket) => socket.destroy())
    .on('error', () => {})
    .listen(path)
    .unref();
}
