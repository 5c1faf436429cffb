/** How a tool call is shown in the transcript. */
export interface ToolDisplayMeta {
  displayName: string;
  iconDataUrl?: string;
  description?: string;
  category: 'native' | 'source' | 'skill';
}

export interface TextBlock {
  type: 'text';
  text: string;
  citations?: unknown;
}

export interface ToolUseBlock {
  type: 'tool_use';
  id: string;
  name: string;
  input: Record<string, unknown>;
  toolDisplayMeta?: ToolDisplayMeta;
}

export interface ToolResultBlock {
  type: 'tool_result';
  tool_use_id: string;
  content?: string | ContentBlock[];
  is_error?: boolean;
}

/** A block that is carried as the engine wrote it. The engine may add kinds, so never assume the list is whole. */
export interface OpaqueBlock {
  type: 'image' | 'document' | 'thinking' | 'redacted_thinking' | 'server_tool_use' | 'tool_reference';
  [field: string]: unknown;
}

export type ContentBlock = TextBlock | ToolUseBlock | ToolResultBlock | OpaqueBlock;
