/*
 * Builds transcript entries and content blocks for tests, filled with defaults so that a test
 * names little more than what it is about. The block builders feed the entry builders, and a call
 * and its result belong together when both get the same id.
 */
import type { ContentBlock, ToolResultBlock, ToolUseBlock } from '@ostral/core/transcript/content-block';
import type { AssistantEntry, SystemEntry, UserEntry } from '@ostral/core/transcript/session-entry';
import type { SystemEntryFields, SystemSubtype } from '@ostral/core/transcript/system-subtypes';

const ROW = { session_id: 'session', parent_tool_use_id: null };

export const text = (text: string): ContentBlock => ({ type: 'text', text });

export const call = (id: string, name = 'Bash', input = {}): ToolUseBlock => ({
  type: 'tool_use',
  id,
  name,
  input,
});

export const result = (id: string, content = 'ok'): ToolResultBlock => ({
  type: 'tool_result',
  tool_use_id: id,
  content,
});

/**
 * The fields come last, so they replace any default, even the whole message.
 */
export function user(uuid: string, content: string | ContentBlock[], fields?: Partial<UserEntry>): UserEntry {
  return { ...ROW, type: 'user', uuid, message: { role: 'user', content }, ...fields };
}

export function assistant(uuid: string, ...content: ContentBlock[]): AssistantEntry {
  const usage = { input_tokens: 0, output_tokens: 0 };
  return {
    ...ROW,
    type: 'assistant',
    uuid,
    message: { id: uuid, type: 'message', role: 'assistant', model: '', content, stop_sequence: null, usage },
  };
}

/**
 * Here the fields come first, so the uuid and subtype arguments win over fields of the same name.
 */
export function system<Subtype extends SystemSubtype>(
  uuid: string,
  subtype: Subtype,
  fields: SystemEntryFields[Subtype] & object,
) {
  // The signature pairs the subtype with its fields, which the compiler cannot follow through a spread.
  return { ...fields, session_id: 'session', type: 'system', uuid, subtype } as SystemEntry;
}
