import { mainLog } from '@ostral/shared/logging/logger';

const at =
  (level: 'info' | 'warn' | 'error') =>
  (message: string, ...data: unknown[]) =>
    mainLog[level](`[heartbeat-follow] ${message}`, ...data);

/** Never give it a window's title, address or text: they are the user's own, and warnings leave the machine. */
export const followLog = { info: at('info'), warn: at('warn'), error: at('error') };
