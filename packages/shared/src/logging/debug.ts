import { formatLevel, formatLogData, type LogLevel } from './log-format';
import { rootLog } from './logger';

type DebugLogger = Record<LogLevel, (message: string, ...args: unknown[]) => void>;

let debugEnabled = process.env.OSTRAL_DEBUG === '1';

export function enableDebug(): void {
  debugEnabled = true;
}

export function isDebugEnabled(): boolean {
  return debugEnabled;
}

/** Prints a line to standard error and the main log while debug output is on. */
export function debug(message: string, ...args: unknown[]): void {
  if (!debugEnabled) return;
  const line = `${new Date().toISOString()} ${formatLogData([message, ...args])}`;
  rootLog.info(line);
  process.stderr.write(`${line}\n`);
}

/** Debug output under a scope. The level only labels a line: all four print, or none. */
export function createLogger(scope: string): DebugLogger {
  const at =
    (level: LogLevel) =>
    (message: string, ...args: unknown[]) =>
      debug(`[${scope}] ${formatLevel(level)} ${message}`, ...args);
  return { error: at('error'), warn: at('warn'), info: at('info'), debug: at('debug') };
}
