/*
 * Reads the legacy transcript format, where the first line is a header object and each later line
 * a message. The header is read in chunks up to the first newline, the messages from the whole
 * file, and both pass through one line parser that puts the real folder in place of its token.
 * Failures are logged, not thrown: a bad header gives null, an unreadable file gives no messages,
 * and a bad line costs only itself.
 */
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
/** Holds most headers. One with long queued messages takes several. */
const READ_BYTES = 8192;

/**
 * All fields are optional; the migration fills in the priority and the queue time where they are
 * missing.
 */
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
  // The replacement is a function because in a plain string a `$&` or `$$` from the folder name
  // would be read as a pattern.
  const parsed = safeJsonParse(line.replaceAll(SESSION_PATH_TOKEN, () => sessionDir));
  if (!isRecord(parsed)) throw new Error('Not a JSON object');
  return parsed as T;
}

function readFirstLine(filePath: string): string {
  const file = openSync(filePath, 'r');
  try {
    const parts: Buffer[] = [];
    for (;;) {
      // Each round needs a new buffer, since `parts` holds views into the earlier ones.
      const buffer = Buffer.alloc(READ_BYTES);
      const part = buffer.subarray(0, readSync(file, buffer));
      const end = part.indexOf('\n');
      parts.push(end < 0 ? part : part.subarray(0, end));
      // Decoded only after joining, because a character of several bytes may lie across two reads.
      // An empty part means the end of the file, so a header without a newline is returned whole.
      if (end >= 0 || part.length === 0) return Buffer.concat(parts).toString();
    }
  } finally {
    closeSync(file);
  }
}

/** Reads no more than the header, so that listing many old sessions stays cheap. */
export function readSessionHeader(filePath: string): LegacySessionHeader | null {
  try {
    return parseLine(readFirstLine(filePath), filePath);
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
    // Empty lines go first, so the newline at the end of the file does not count as a corrupted
    // message.
    const [_header, ...lines] = readFileSync(filePath, 'utf8').split('\n').filter(Boolean);
    return parseMessagesResilient(lines, filePath);
  } catch (error) {
    debug('[jsonl] Failed to read session messages:', filePath, error);
    return [];
  }
}
