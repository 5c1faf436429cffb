/*
 * Turns log messages into text: one JSON object per line for the file, and a readable line for the
 * console. Both take errors apart first, and formatLogData also serves callers that need only the
 * message text.
 */
import { safeStringify } from '@ostral/core/json/safe-stringify';

export type LogLevel = 'error' | 'warn' | 'info' | 'debug';

export interface LogMessage {
  date: Date;
  level: LogLevel;
  scope?: string;
  data: unknown[];
}

/**
 * The fields of an Error are not enumerable, so plain JSON would print it as `{}`.
 */
function normalizeArgument(value: unknown): unknown {
  return value instanceof Error ? { name: value.name, message: value.message, stack: value.stack } : value;
}

/**
 * Pads to the longest level name, so "INFO " and "ERROR" leave the text after them aligned.
 */
export function formatLevel(level: LogLevel): string {
  return level.toUpperCase().padEnd(5);
}

export function formatLogData(data: unknown[]): string {
  return data
    .map(normalizeArgument)
    .map((value) => (typeof value === 'object' && value !== null ? safeStringify(value) : String(value)))
    .join(' ');
}

/** The agent is taught this shape so that it can search the log; keep the keys and their order. */
export function formatFileLine({ date, level, scope, data }: LogMessage): string {
  return safeStringify({ timestamp: date.toISOString(), level, scope, message: data.map(normalizeArgument) });
}

export function formatConsoleLine({ date, level, scope, data }: LogMessage): string {
  return `${date.toISOString()} ${formatLevel(level)} ${scope ? `[${scope}] ` : ''}${formatLogData(data)}`;
}
