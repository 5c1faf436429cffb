/*
 * Makes small, complete transcript entries and writes record files, as material for tests. The
 * entries share the session id 'sdk' unless a notice is given another, so they fit into one
 * conversation, and the uuid passed in tells them apart.
 */
import { mkdirSync, writeFileSync } from 'node:fs';
import { dirname } from 'node:path';
import type { ContentBlock } from '@ostral/core/transcript/content-block';
import type { AssistantEntry, SessionEntry, UserEntry } from '@ostral/core/transcript/session-entry';

export function userEntry(uuid: string, content: UserEntry['message']['content']): UserEntry {
  return {
    type: 'user',
    uuid,
    session_id: 'sdk',
    parent_tool_use_id: null,
    message: { role: 'user', content },
  };
}

/**
 * The uuid serves as the message id too. A plain string is wrapped in one text block, so the
 * content is an array either way.
 */
export function assistantEntry(uuid: string, content: string | ContentBlock[]): AssistantEntry {
  return {
    type: 'assistant',
    uuid,
    session_id: 'sdk',
    parent_tool_use_id: null,
    message: {
      id: uuid,
      type: 'message',
      role: 'assistant',
      model: '',
      content: typeof content === 'string' ? [{ type: 'text', text: content }] : content,
      stop_reason: 'end_turn',
      stop_sequence: null,
      usage: { input_tokens: 0, output_tokens: 0 },
    },
  };
}

export function noticeEntry(uuid: string, sessionId = 'sdk'): SessionEntry {
  return {
    type: 'system',
    subtype: 'ostral_notice',
    uuid,
    session_id: sessionId,
    level: 'info',
    message: uuid,
  };
}

/** Writes JSON Lines, or with one record plain JSON, creating the folders on the way. */
export function writeRecords(path: string, ...records: unknown[]): void {
  mkdirSync(dirname(path), { recursive: true });
  // Replaces a file that is already there; with no records it is left empty.
  writeFileSync(path, records.map((record) => `${JSON.stringify(record)}\n`).join(''));
}
