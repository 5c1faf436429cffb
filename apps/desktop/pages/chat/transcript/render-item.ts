import type { ContentBlock, ToolDisplayMeta, ToolResultBlock } from '@ostral/core/transcript/content-block';
import type {
  AssistantEntry,
  SessionEntry,
  SystemEntry,
  UserEntry,
} from '@ostral/core/transcript/session-entry';
import type { ToolCall, ToolCard } from '../cards/tool-card';

export type ToolRowStatus = 'running' | 'backgrounded' | 'error' | 'done';

export interface ToolRowItem {
  kind: 'tool';
  key: string;
  sourceCallId: string;
  /** Made by a sub-agent. */
  isNested: boolean;
  status: ToolRowStatus;
  /** Absent for a result whose call is in no entry. */
  toolName?: string;
  toolInput?: Record<string, unknown>;
  toolDisplayMeta?: ToolDisplayMeta;
  result?: ToolResultBlock;
}

/** Something that depends on the session's running state and belongs under one tool call. */
export interface StateRenderingItem {
  kind: 'auth-request';
  sourceCallId: string;
}

export type TranscriptPrimitive =
  | ({ kind: 'card'; key: string; card: ToolCard; writtenAt: SessionEntry['timestamp'] } & ToolCall)
  | ({ key: string } & (StateRenderingItem | { kind: 'awaiting-model-output' }));

export interface AssistantItem {
  kind: 'assistant';
  key: string;
  entry: AssistantEntry;
  blocks: ContentBlock[];
  isTurnEnd: boolean;
  /** The last answer of its day, which names that for all of them. */
  isDayEnd?: boolean;
}

/** Keys are made of entry uuids, positions and call ids alone, so views keep their state across projections. */
export type TranscriptRenderItem =
  | { kind: 'user'; key: string; entry: UserEntry; blocks: ContentBlock[] }
  | AssistantItem
  | { kind: 'streaming'; key: string }
  | { kind: 'system'; key: string; entry: SystemEntry }
  | { kind: 'tool-group'; key: string; rows: ToolRowItem[] }
  | TranscriptPrimitive;

export type UngroupedItem = TranscriptRenderItem | ToolRowItem;

/** What a sub-agent says and does. It leaves the transcript once the turn has ended. */
export function isNestedItem(item: UngroupedItem): boolean {
  if (item.kind === 'tool-group') return item.rows.every(({ isNested }) => isNested);
  return item.kind === 'tool'
    ? item.isNested
    : item.kind === 'assistant' && Boolean(item.entry.parent_tool_use_id);
}

/** What the agent thought, and did not say. */
export function isThoughts(item: UngroupedItem | undefined): item is AssistantItem {
  return item?.kind === 'assistant' && item.blocks.every(({ type }) => type === 'thinking');
}
