import { readFile, stat } from 'node:fs/promises';
import { getErrorCode } from '@ostral/core/errors/error-code';
import { safeJsonParse } from '@ostral/core/json/safe-json-parse';
import { type McpConfigFile, parseMcpConfigFile } from '@ostral/core/local-mcp/mcp-config';
import { type Failure, failure } from '../failure';
import { type ScrubSecrets, scrubBackups, writeBackup } from './backups';
import { describeReadFailure } from './config-files';
import { hashParts } from './fingerprint';
import { formatJson, OWNER_READ_WRITE_MODE, writeJsonAtomically } from './owner-files';

/** An "mcp.json" as it was read for a change. A missing file has no text and no mode. */
export interface LocalMcpTargetRead {
  path: string;
  parsed: McpConfigFile;
  rawText?: string;
  mode?: number;
}

interface GuardedWriteSteps {
  /** What a conflict says was being prepared. */
  activity?: 'change' | 'install';
  /** Runs once the write is certain to be tried, to store the secrets that the new file refers to. */
  beforeWrite?(): Promise<void>;
  /** Keeps secrets that this change moves out of the file out of its backups too. */
  scrub?: ScrubSecrets;
}

type GuardedWrite = { ok: true; backupPath?: string } | Failure<'conflict'>;

async function readTextIfPresent(path: string): Promise<string | undefined> {
  try {
    return await readFile(path, 'utf8');
  } catch (error) {
    if (getErrorCode(error) === 'ENOENT') return undefined;
    throw error;
  }
}

export async function readTargetConfig(
  path: string,
): Promise<({ ok: true } & LocalMcpTargetRead) | Failure<'target_invalid_json'>> {
  try {
    const rawText = await readTextIfPresent(path);
    const parsed = parseMcpConfigFile(rawText === undefined ? { mcpServers: {} } : safeJsonParse(rawText));
    if (!parsed.ok) return failure('target_invalid_json', parsed.error);
    const mode = rawText === undefined ? undefined : (await stat(path)).mode & 0o777;
    return { ok: true, path, parsed: parsed.config, rawText, mode };
  } catch (error) {
    return failure('target_invalid_json', describeReadFailure(error));
  }
}

export function fingerprintTarget({ rawText }: LocalMcpTargetRead): string {
  return hashParts(rawText === undefined ? 'missing' : 'exists', rawText ?? '');
}

async function assertTargetUnchanged(
  { path, rawText }: LocalMcpTargetRead,
  activity: string,
): Promise<Failure<'conflict'> | undefined> {
  const current = await readTextIfPresent(path);
  if (current === rawText) return undefined;
  let change = 'changed';
  if (rawText === undefined) change = 'was created';
  if (current === undefined) change = 'was removed';
  return failure(
    'conflict',
    `MCP config file ${change} while preparing the ${activity}. Refresh and try again.`,
  );
}

async function write(
  read: LocalMcpTargetRead,
  next: McpConfigFile,
  { activity = 'change', beforeWrite, scrub }: GuardedWriteSteps,
): Promise<GuardedWrite> {
  const conflict = await assertTargetUnchanged(read, activity);
  if (conflict) return conflict;
  const { path, rawText, mode } = read;
  const scrubbed = scrub?.(read.parsed);
  const backupPath =
    rawText === undefined
      ? undefined
      : await writeBackup(path, scrubbed ? formatJson(scrubbed.raw) : rawText, mode);
  await beforeWrite?.();
  await writeJsonAtomically(path, next.raw, mode ?? OWNER_READ_WRITE_MODE);
  if (scrub && backupPath) await scrubBackups(path, scrub);
  return { ok: true, ...(backupPath && { backupPath }) };
}

let lastWrite: Promise<unknown> = Promise.resolve();

/**
 * The one way to change an "mcp.json": refused when the file is no longer as it was read, backed up, then replaced
 * atomically. Writes take turns, so of two changes made from the same text the second is a conflict.
 */
export function writeTargetConfig(
  read: LocalMcpTargetRead,
  next: McpConfigFile,
  steps: GuardedWriteSteps = {},
): Promise<GuardedWrite> {
  const result = lastWrite.then(() => write(read, next, steps));
  lastWrite = result.catch(() => undefined);
  return result;
}
