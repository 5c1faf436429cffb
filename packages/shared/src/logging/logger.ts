import { join } from 'node:path';
import { appendToLogFile } from './log-file';
import { formatConsoleLine, type LogLevel, type LogMessage } from './log-format';
import { mirrorToTelemetry } from './telemetry-mirror';

/** No method ever throws. */
export type Logger = Record<LogLevel, (...data: unknown[]) => void>;

type Sink = (message: LogMessage) => void;

interface LoggingOptions {
  isPackaged: boolean;
  /** The folder of the log file. It is created only in debug mode. */
  logDir: string;
  argv?: readonly string[];
  env?: NodeJS.ProcessEnv;
}

let debugMode = true;
let developerRun = false;
let logFilePath: string | undefined;
let sinks: Sink[] = [mirrorToTelemetry];

function ignore(): void {}

function isDebugRequested(argv: readonly string[], env: NodeJS.ProcessEnv): boolean {
  return (
    argv.includes('--debug') ||
    argv.includes('--ostral-smoke-quit-after-init') ||
    argv.some((argument) => argument.startsWith('--ostral-smoke-agent-prompt=')) ||
    env.OSTRAL_SMOKE_AGENT_PROMPT !== undefined ||
    env.OSTRAL_SMOKE_QUIT_AFTER_INIT === '1'
  );
}

/** Decides debug mode and, in it, opens the file and console sinks. Until then only telemetry hears messages. */
export function initializeLogging({
  isPackaged,
  logDir,
  argv = process.argv,
  env = process.env,
}: LoggingOptions): void {
  const requested = isDebugRequested(argv, env);
  debugMode = !isPackaged || requested;
  developerRun = requested || (!isPackaged && Boolean(env.VITE_DEV_SERVER_URL));
  const filePath = debugMode ? join(logDir, 'main.log') : undefined;
  logFilePath = filePath;
  sinks = [mirrorToTelemetry];
  // The terminal can go away while the application runs, and a failed write would then end it as an uncaught exception.
  for (const stream of [process.stdout, process.stderr]) stream.off('error', ignore).on('error', ignore);
  if (!filePath) return;
  sinks.push(
    (message) => appendToLogFile(filePath, message),
    (message) => console[message.level](formatConsoleLine(message)),
  );
}

/** True unless this is a packaged build that was started without a debug or smoke-run switch. */
export function isDebugMode(): boolean {
  return debugMode;
}

/** Whether somebody works on the application itself, which most who start it from its source do not. */
export function isDeveloperRun(): boolean {
  return developerRun;
}

export function getLogFilePath(): string | undefined {
  return logFilePath;
}

function write(message: LogMessage): void {
  for (const sink of sinks) {
    try {
      sink(message);
    } catch {
      // A full disk or a closed console must not fail the work being logged, nor silence the other sinks.
    }
  }
}

/** A logger of the main log for a service that wants a scope of its own. */
export function createScopedLogger(scope?: string): Logger {
  const at =
    (level: LogLevel) =>
    (...data: unknown[]) =>
      write({ date: new Date(), level, scope, data });
  return { error: at('error'), warn: at('warn'), info: at('info'), debug: at('debug') };
}

export const rootLog = createScopedLogger();
export const mainLog = createScopedLogger('main');
export const sessionLog = createScopedLogger('session');
export const ipcLog = createScopedLogger('ipc');
export const windowLog = createScopedLogger('window');
export const searchLog = createScopedLogger('search');
