import type { BackgroundTask } from '@ostral/core/sessions/session-runtime-projection';
import type { ToolResultBlock, ToolUseBlock } from '@ostral/core/transcript/content-block';
import { blocksOf } from '@ostral/core/transcript/entry-blocks';
import type { SessionEntry } from '@ostral/core/transcript/session-entry';
import { isTopLevelMessage } from '@ostral/core/transcript/turns';
import type { ToolRowItem, ToolRowStatus } from './render-item';

/** What the agent is doing now. The entries cannot tell, as an engine that stops or crashes writes no end. */
export interface RunningWork {
  isRunning: boolean;
  backgroundTasks: readonly Pick<BackgroundTask, 'sourceCallId'>[];
}

/**
 * Joins every tool call with its result, and with the background task that it started. Only the calls in `runningRows`
 * can be at work.
 */
export function indexToolCalls(
  entries: readonly SessionEntry[],
  runningRows: readonly SessionEntry[],
  { isRunning, backgroundTasks }: RunningWork,
) {
  const uses = new Map<string, ToolUseBlock>();
  const results = new Map<string, ToolResultBlock>();
  const nestedCalls = new Set<string>();
  for (const entry of entries) {
    for (const block of blocksOf(entry)) {
      if (block.type === 'tool_result') results.set(block.tool_use_id, block);
      if (block.type !== 'tool_use') continue;
      uses.set(block.id, block);
      if (!isTopLevelMessage(entry)) nestedCalls.add(block.id);
    }
  }
  const runningCalls = new Set(
    runningRows.flatMap(blocksOf).flatMap((block) => (block.type === 'tool_use' ? block.id : [])),
  );

  function statusOf(callId: string): ToolRowStatus {
    const result = results.get(callId);
    // A call whose turn was stopped never gets a result, and must not spin for ever.
    if (!result) return isRunning && runningCalls.has(callId) ? 'running' : 'done';
    if (result.is_error) return 'error';
    return backgroundTasks.some(({ sourceCallId }) => sourceCallId === callId) ? 'backgrounded' : 'done';
  }

  function rowOf(sourceCallId: string, key: string): ToolRowItem {
    const { name: toolName, input: toolInput, toolDisplayMeta } = uses.get(sourceCallId) ?? {};
    const result = results.get(sourceCallId);
    return {
      kind: 'tool',
      key,
      sourceCallId,
      isNested: nestedCalls.has(sourceCallId),
      status: statusOf(sourceCallId),
      toolName,
      toolInput,
      toolDisplayMeta,
      result,
    };
  }

  return { uses, results, rowOf };
}
