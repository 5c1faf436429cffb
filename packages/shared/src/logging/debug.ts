import { formatLevel, formatLogData, type LogLevel } from './log-format';
import { getLogFilePath, rootLog } from './logger';

type DebugLogger = Record<LogLevel, (message: string, ...args: unknown[]) => void>;

let debugEnabled = process.env.OSTRAL_DEBUG === '1';

export function enableDebug(): void {
  debugEnabled = true;
}

export function isDebugEnabled(): boolean {
  return debugEnabled;
}

/** Prints a line while debug output is on: through the main log where that is open, else to standard error. */
export function debug(message: string, ...args: unknown[]): void {
  if (!debugEnabled) return;
  if (getLogFilePath()) rootLog.info(message, ...args);
  else process.stderr.write(`${new Date().toISOString()} ${formatLogData([message, ...args])}\n`);
}

/** Debug output under a scope. The level only labels a line: all four print, or none. */
export function createLogger(scope: string): DebugLogger {
  const at =
    (level: LogLevel) =>
    (message: string, ...args: unknown[]) =>
      debug(`[${scope}] ${formatLevel(level)} ${message}`, ...args);
  return { error: at('error'), warn: at('warn'), info: at('info'), debug: at('debug') };
}
