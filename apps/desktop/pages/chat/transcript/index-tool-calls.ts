import { parseBackgroundTaskReceiptText } from '@ostral/core/transcript/background-task-receipt';
import type { ToolResultBlock, ToolUseBlock } from '@ostral/core/transcript/content-block';
import { getTaskNotificationTaskId } from '@ostral/core/transcript/entry-predicates';
import type { SessionEntry } from '@ostral/core/transcript/session-entry';
import { toolResultText } from '../tools/tool-result-text';
import { blocksOf, startsTurn } from './entry-rules';
import type { ToolRowItem, ToolRowStatus } from './render-item';

/** A receipt is a few lines. Passing over longer results keeps a projection from reading every file again. */
const MAX_RECEIPT_LENGTH = 2000;

export function backgroundReceiptOf(result: ToolResultBlock | undefined) {
  const text = toolResultText(result);
  return text.length <= MAX_RECEIPT_LENGTH ? parseBackgroundTaskReceiptText(text) : null;
}

/** Joins every tool call with its result, and with the end of the background task that it started. */
export function indexToolCalls(entries: readonly SessionEntry[], isRunning: boolean) {
  const uses = new Map<string, ToolUseBlock>();
  const results = new Map<string, ToolResultBlock>();
  const finishedTasks = new Set<string | undefined>();
  const callsOfLastTurn = new Set<string>();

  for (const entry of entries) {
    if (entry.type === 'system') {
      finishedTasks.add(getTaskNotificationTaskId(entry));
      continue;
    }
    if (startsTurn(entry)) callsOfLastTurn.clear();
    for (const block of blocksOf(entry)) {
      if (block.type === 'tool_result') results.set(block.tool_use_id, block);
      if (block.type !== 'tool_use') continue;
      uses.set(block.id, block);
      callsOfLastTurn.add(block.id);
    }
  }

  function statusOf(callId: string): ToolRowStatus {
    const result = results.get(callId);
    // A call whose turn was stopped never gets a result, and must not spin for ever.
    if (!result) return isRunning && callsOfLastTurn.has(callId) ? 'running' : 'done';
    if (result.is_error) return 'error';
    const receipt = backgroundReceiptOf(result);
    return receipt && !finishedTasks.has(receipt.id) ? 'backgrounded' : 'done';
  }

  function rowOf(sourceCallId: string, key: string): ToolRowItem {
    const { name: toolName, input: toolInput, toolDisplayMeta } = uses.get(sourceCallId) ?? {};
    const result = results.get(sourceCallId);
    return {
      kind: 'tool',
      key,
      sourceCallId,
      status: statusOf(sourceCallId),
      toolName,
      toolInput,
      toolDisplayMeta,
      result,
    };
  }

  return { uses, results, rowOf };
}
