import type { PostToolUseHookInput } from '@anthropic-ai/claude-agent-sdk';

/** The chat's own agent has no id. */
type ToolCall = Pick<PostToolUseHookInput, 'tool_name' | 'tool_input' | 'tool_use_id' | 'agent_id'>;

/** Sees to it that no tool, a shell command least of all, destroys what the user has written. */
export interface FileGuard {
  beforeCall(call: ToolCall): Promise<void>;
  /** Answers what the agent is to hear with the call's result. */
  afterCall(call: ToolCall): Promise<string | undefined>;
}
