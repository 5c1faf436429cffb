import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { findExecutable } from '@ostral/host/chromium/find-executable';

export interface VirtualDisplay {
  env: Record<string, string>;
  stop(): void;
}

/**
 * A screen of its own on Linux, so that tests side by side do not take each other's focus. Elsewhere, and with
 * OSTRAL_E2E_HEADED=1, the windows open on the real one.
 */
export async function startVirtualDisplay(): Promise<VirtualDisplay> {
  const xvfb = process.env.OSTRAL_E2E_HEADED === '1' ? undefined : findExecutable(['Xvfb']);
  if (process.platform !== 'linux' || !xvfb) return { env: {}, stop() {} };

  const server = spawn(
    xvfb,
    ['-displayfd', '1', '-screen', '0', '1600x1000x24', '-nolisten', 'tcp', '-noreset'],
    {
      stdio: ['ignore', 'pipe', 'ignore'],
    },
  );
  const [number] = await once(server.stdout, 'data');
  const env = { DISPLAY: `:${String(number).trim()}`, WAYLAND_DISPLAY: '' };
  // It ends with the display.
  const windowManager = findExecutable(['openbox']);
  if (windowManager) spawn(windowManager, { env: { PATH: process.env.PATH, ...env }, stdio: 'ignore' });
  return { env, stop: () => server.kill() };
}
