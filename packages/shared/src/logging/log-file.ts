import { appendFileSync, mkdirSync, renameSync, statSync } from 'node:fs';
import { dirname } from 'node:path';
import { formatFileLine, type LogMessage } from './log-format';

const MAX_LOG_FILE_BYTES = 5 * 1024 * 1024;

function setFullFileAside(filePath: string): void {
  try {
    renameSync(filePath, `${filePath}.old`);
  } catch {
    // Windows does not move a file that somebody reads, so it grows on until the next line finds it free.
  }
}

/**
 * Appends one line, synchronously so that the last lines before a crash are on disk.
 * A full file becomes `<name>.old`, replacing the previous one.
 */
export function appendToLogFile(filePath: string, message: LogMessage): void {
  let line = Buffer.from(`${formatFileLine(message)}\n`);
  if (line.length > MAX_LOG_FILE_BYTES) {
    const data = [`[Dropped a log message of ${line.length} bytes]`];
    line = Buffer.from(`${formatFileLine({ ...message, data })}\n`);
  }
  const existing = statSync(filePath, { throwIfNoEntry: false });
  if (!existing) mkdirSync(dirname(filePath), { recursive: true });
  else if (existing.size + line.length > MAX_LOG_FILE_BYTES) setFullFileAside(filePath);
  appendFileSync(filePath, line, { mode: 0o600 });
}
