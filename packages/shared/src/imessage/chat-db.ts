import { homedir } from 'node:os';
import { join } from 'node:path';
import { toErrorMessage } from '@ostral/core/errors/error-message';
import { isRecord } from '@ostral/core/json/is-record';
import { tryParseJson } from '@ostral/core/json/try-parse-json';
import { type CommandRunner, runCommand } from '../process/command-runner';

const SQLITE_TIMEOUT_MS = 3000;

export type ChatDbFailure = 'unsupported_os' | 'timeout' | 'access_denied' | 'unavailable';

export type ChatReadFailure = ChatDbFailure | 'no_match' | 'malformed';

/** Answers a JSON list of rows, or no text at all when there is no row. Never rejects. */
export type ChatDbQuery = (
  sql: string,
) => Promise<{ ok: true; stdout: string } | { ok: false; reason: ChatDbFailure }>;

/** Every text from outside enters a query through this. */
export function sqlQuote(text: string): string {
  return `'${text.replaceAll("'", "''")}'`;
}

/** macOS reports a missing Full Disk Access in several wordings, depending on its version. */
function classifyChatDbError(message: string): ChatDbFailure {
  return /authorization denied|unable to open|operation not permitted/i.test(message)
    ? 'access_denied'
    : 'unavailable';
}

export function createChatDbQuery(platform: NodeJS.Platform, run: CommandRunner): ChatDbQuery {
  return async (sql) => {
    if (platform !== 'darwin') return { ok: false, reason: 'unsupported_os' };
    const database = join(homedir(), 'Library', 'Messages', 'chat.db');
    try {
      const { stdout, stderr, exitCode, timedOut } = await run(
        '/usr/bin/sqlite3',
        ['-json', '-readonly', database, sql],
        { timeoutMs: SQLITE_TIMEOUT_MS },
      );
      if (exitCode === 0) return { ok: true, stdout };
      return { ok: false, reason: timedOut ? 'timeout' : classifyChatDbError(stderr) };
    } catch (error) {
      return { ok: false, reason: classifyChatDbError(toErrorMessage(error)) };
    }
  };
}

/** Reads the Messages application's own database, with one short-lived process per query. */
export const queryChatDb = createChatDbQuery(process.platform, runCommand);

export async function queryRows(
  query: ChatDbQuery,
  sql: string,
): Promise<
  { ok: true; rows: Record<string, unknown>[] } | { ok: false; reason: ChatDbFailure | 'malformed' }
> {
  const outcome = await query(sql);
  if (!outcome.ok) return outcome;
  const rows = outcome.stdout.trim() ? tryParseJson(outcome.stdout) : [];
  return Array.isArray(rows) ? { ok: true, rows: rows.filter(isRecord) } : { ok: false, reason: 'malformed' };
}
