import { connect } from 'node:net';

/** Whether something on this machine accepts a connection on the port in time. */
export function checkPort(port: number, timeoutMs: number): Promise<boolean> {
  const socket = connect({ host: '127.0.0.1', port, timeout: timeoutMs });
  return new Promise<boolean>((resolve) => {
    socket.on('connect', () => resolve(true));
    socket.on('timeout', () => resolve(false));
    socket.on('error', () => resolve(false));
  }).finally(() => socket.destroy());
}
