import type { ContentBlock } from './content-block';
import type { SystemEntryFields, SystemSubtype } from './system-subtypes';
import type { OstralUserPresentation } from './user-presentation';

interface EntryBase {
  uuid: string;
  /** The engine's session id once one is bound, otherwise the application's. */
  session_id: string;
  /** ISO 8601, or milliseconds since the epoch. */
  timestamp?: string | number;
  /** The engine's transcript may lack the row, so the application keeps it. */
  isKept?: boolean;
}

interface MessageEntryBase extends EntryBase {
  /** The sub-agent tool call that this row belongs to; null at top level. */
  parent_tool_use_id: string | null;
}

export interface UserEntry extends MessageEntryBase {
  type: 'user';
  message: { role: 'user'; content: string | ContentBlock[] };
  /** Context that the application added, rather than the user's own text. */
  isSynthetic?: boolean;
  /** The engine has not taken the message up, so no transcript of its own holds it. */
  isUnsent?: boolean;
  /** When the user wrote it, where it had waited before it became this row. */
  writtenAt?: number | string;
  ostral?: OstralUserPresentation;
}

export interface AssistantUsage {
  input_tokens: number;
  output_tokens: number;
  cache_creation_input_tokens?: number | null;
  cache_read_input_tokens?: number | null;
  server_tool_use?: unknown;
  service_tier?: string | null;
}

export interface AssistantMessage {
  id: string;
  type: 'message';
  role: 'assistant';
  /** Empty when unknown. */
  model: string;
  content: ContentBlock[];
  /** Null or absent on an intermediate row, such as text sealed before a tool call. */
  stop_reason?: string | null;
  stop_sequence: string | null;
  usage: AssistantUsage;
}

export interface AssistantEntry extends MessageEntryBase {
  type: 'assistant';
  /** The folder in which the agent worked. */
  cwd?: string;
  message: AssistantMessage;
}

interface SystemEntryBase<Subtype extends SystemSubtype> extends EntryBase {
  type: 'system';
  subtype: Subtype;
  /** When the row was handed to the model, for the subtypes that are fed to it. */
  deliveredAt?: string;
}

/** A system row; `SystemEntry<'ostral_error'>` is the row of one subtype. */
export type SystemEntry<Subtype extends SystemSubtype = SystemSubtype> = {
  [S in Subtype]: SystemEntryBase<S> & SystemEntryFields[S];
}[Subtype];

/**
 * One row of a transcript. A tool call is a block of an assistant row and its result a block of a user row.
 * Rows from the engine carry further fields, so copy a row by spreading it rather than field by field.
 */
export type SessionEntry = UserEntry | AssistantEntry | SystemEntry;
