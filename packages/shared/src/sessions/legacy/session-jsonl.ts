import { closeSync, openSync, readFileSync, readSync } from 'node:fs';
import { dirname } from 'node:path';
import { isRecord } from '@ostral/core/json/is-record';
import { safeJsonParse } from '@ostral/core/json/safe-json-parse';
import type { PendingInput } from '@ostral/core/sessions/pending-input';
import type { ContentBadge } from '@ostral/core/transcript/content-badge';
import type { ToolDisplayMeta } from '@ostral/core/transcript/content-block';
import type { StoredAttachment } from '@ostral/core/transcript/stored-attachment';
import { debug } from '../../logging/debug';
import type { LegacyFields } from './legacy-fields';

/** Stands for the session folder anywhere in a legacy transcript. */
const SESSION_PATH_TOKEN = '{{SESSION_PATH}}';
const HEADER_READ_LIMIT = 8192;

export type LegacyPendingInput = Partial<Omit<PendingInput, 'id'>>;

export interface LegacySessionHeader extends LegacyFields {
  id?: string;
  name?: string;
  pendingInputs?: LegacyPendingInput[];
}

export interface LegacySessionMessage {
  id: string;
  type?: string;
  content?: string;
  timestamp?: string | number;
  attachments?: StoredAttachment[];
  badges?: ContentBadge[];
  parentToolUseId?: string;
  originToolUseId?: string;
  isIntermediate?: boolean;
  toolUseId?: string;
  toolName?: string;
  toolInput?: Record<string, unknown>;
  toolDisplayMeta?: ToolDisplayMeta;
  toolResult?: string;
  toolStatus?: string;
  isError?: boolean;
  errorOriginal?: string;
  errorCode?: string;
  errorTitle?: string;
  errorDetails?: string[];
  infoLevel?: string;
}

function parseLine<T>(line: string, filePath: string): T {
  // The folder goes into JSON text, so quotes in its name need escaping.
  const sessionDir = JSON.stringify(dirname(filePath).replaceAll('\\', '/')).slice(1, -1);
  const parsed = safeJsonParse(line.replaceAll(SESSION_PATH_TOKEN, () => sessionDir));
  if (!isRecord(parsed)) throw new Error('Not a JSON object');
  return parsed as T;
}

function readStart(filePath: string): string {
  const file = openSync(filePath, 'r');
  try {
    const buffer = Buffer.alloc(HEADER_READ_LIMIT);
    return buffer.toString('utf8', 0, readSync(file, buffer, 0, HEADER_READ_LIMIT, 0));
  } finally {
    closeSync(file);
  }
}

/** Reads only the start of the file, so that listing many old sessions stays cheap. */
export function readSessionHeader(filePath: string): LegacySessionHeader | null {
  try {
    const start = readStart(filePath);
    const lineEnd = start.indexOf('\n');
    return parseLine(lineEnd > 0 ? start.slice(0, lineEnd) : start, filePath);
  } catch (error) {
    debug('[jsonl] Failed to read session header:', filePath, error);
    return null;
  }
}

function parseMessagesResilient(lines: string[], filePath: string): LegacySessionMessage[] {
  return lines.flatMap((line) => {
    try {
      return parseLine<LegacySessionMessage>(line, filePath);
    } catch {
      debug('[jsonl] Skipping corrupted message line (truncated?):', line.slice(0, 100));
      return [];
    }
  });
}

export function readSessionMessages(filePath: string): LegacySessionMessage[] {
  try {
    const [_header, ...lines] = readFileSync(filePath, 'utf8').split('\n').filter(Boolean);
    return parseMessagesResilient(lines, filePath);
  } catch (error) {
    debug('[jsonl] Failed to read session messages:', filePath, error);
    return [];
  }
}
