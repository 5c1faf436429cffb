/*
 * Turns the engine's tool calls and tool results into agent events, and joins the two through a
 * shared `ToolIndex`. Starts record the name and input of a call there, and results look them up
 * by id. Starts must therefore be handled first: a result with an unknown id still goes out, but
 * without name, input or background events. From the structured value of a result, or else from
 * its text, the code also works out whether the call left a task or shell running in the
 * background.
 */
import type { AgentEvent, AgentEventOf } from '@ostral/core/agent/agent-event';
import { isRecord } from '@ostral/core/json/is-record';
import { optionalString } from '@ostral/core/json/loose-values';
import { withoutUndefined } from '@ostral/core/records/without-undefined';
import { trimmedText } from '@ostral/core/text/trimmed-text';
import {
  type BackgroundTaskReceipt,
  parseBackgroundTaskReceiptText,
} from '@ostral/core/transcript/background-task-receipt';
import { debug } from '../../logging/debug';
import { isKillShellTool, isShellTool, isSubagentTool } from '../engine-tool-names';
import { hasKeys, type ToolEntry, type ToolIndex } from './tool-index';

interface ToolUseBlock {
  id: string;
  name: string;
  input: unknown;
}

interface ToolResultBlock {
  tool_use_id: string;
  content?: unknown;
  is_error?: boolean;
}

/** A call is announced when first seen, and again whenever its full input arrives. */
export function extractToolStarts(
  blocks: ToolUseBlock[],
  sdkParentToolUseId: string | null,
  toolIndex: ToolIndex,
  activeParentTools: ReadonlySet<string>,
): AgentEventOf<'tool_start'>[] {
  // With two or more active parents nothing tells which one made the call, so the parent is then
  // left open unless the SDK names it.
  const onlyActiveParent = activeParentTools.size === 1 ? [...activeParentTools][0] : undefined;
  return blocks.flatMap((block) => {
    const input = isRecord(block.input) ? block.input : {};
    // A repeat without input brings nothing new. A call that takes no arguments is still announced
    // once, because the index does not know it at first.
    if (toolIndex.has(block.id) && !hasKeys(input)) return [];
    toolIndex.register(block.id, block.name, input);
    // A block can itself be the one active parent, and must not become its own child.
    const parentToolUseId =
      sdkParentToolUseId ?? (onlyActiveParent === block.id ? undefined : onlyActiveParent);
    return withoutUndefined({
      type: 'tool_start' as const,
      toolName: block.name,
      toolUseId: block.id,
      input,
      parentToolUseId,
    });
  });
}

/**
 * Asked only when the block has no `is_error` of its own. A text counts by its first word, and a
 * record by having an `error` key, whatever its value.
 */
function isToolResultError(value: unknown): boolean {
  if (typeof value === 'string') return /^[Ee]rror:/.test(value);
  return isRecord(value) && (value.is_error === true || 'error' in value);
}

function serializeResult(value: unknown): string {
  if (value === undefined || value === null) return '';
  if (typeof value === 'string') return value;
  // `JSON.stringify` throws on circular data, and the result must still go out so that the call
  // gets an end.
  try {
    return JSON.stringify(value, null, 2);
  } catch {
    return '[Result contains non-serializable data]';
  }
}

function textOfBlocks(content: unknown): string | undefined {
  if (!Array.isArray(content)) return undefined;
  // The empty array makes `flatMap` drop a block without text, where an empty string would leave a
  // blank line.
  return content.flatMap((block) => (isRecord(block) ? (optionalString(block.text) ?? []) : [])).join('\n');
}

/** The wording of a receipt changes with the engine's version, so the structured result comes first. */
function findReceipt(
  resultText: string,
  structured: unknown,
): Pick<BackgroundTaskReceipt, 'id' | 'source'> | null {
  const { agentId, resumedAgentId, backgroundTaskId, taskId, status }: Record<string, unknown> = isRecord(
    structured,
  )
    ? structured
    : {};
  const shellId = backgroundTaskId ?? taskId;
  if (typeof shellId === 'string') return { id: shellId, source: 'background_task_id' };
  if (typeof resumedAgentId === 'string') return { id: resumedAgentId, source: 'agent_id' };
  // An agent id without this status is no receipt. Returning null here also keeps the result's
  // text from being searched for one.
  if (typeof agentId === 'string')
    return status === 'async_launched' ? { id: agentId, source: 'agent_id' } : null;
  return parseBackgroundTaskReceiptText(resultText);
}

function detectBackgroundEvents(
  result: AgentEventOf<'tool_result'>,
  { name, input }: ToolEntry,
  structured: unknown,
): AgentEvent[] {
  if (isKillShellTool(name)) {
    const shellId = trimmedText(input.shell_id) ?? trimmedText(input.task_id);
    return shellId ? [{ type: 'shell_killed', shellId }] : [];
  }
  // A message to a sub-agent that has finished sets it to work again.
  const isForAgent = isSubagentTool(name) || name === 'SendMessage';
  // A failed call has left nothing running, and the results of other tools are not searched for
  // receipts.
  if (result.isError || !(isShellTool(name) || isForAgent)) return [];

  const receipt = findReceipt(result.result, structured);
  const call = { toolUseId: result.toolUseId, intent: trimmedText(input.description) };
  // The source of the receipt has to fit the kind of tool. A sub-agent's result that carries a
  // shell id gives no event, and neither does a shell's with an agent id.
  if (isForAgent && receipt?.source === 'agent_id') {
    return [withoutUndefined({ type: 'task_backgrounded', ...call, taskId: receipt.id })];
  }
  if (isShellTool(name) && (receipt?.source === 'shell_id' || receipt?.source === 'background_task_id')) {
    return [
      withoutUndefined({
        type: 'shell_backgrounded',
        ...call,
        shellId: receipt.id,
        command: trimmedText(input.command),
      }),
    ];
  }
  return [];
}

function resultEvents(
  block: ToolResultBlock,
  parentToolUseId: string | undefined,
  structured: unknown,
  toolIndex: ToolIndex,
): AgentEvent[] {
  const entry = toolIndex.getEntry(block.tool_use_id);
  // An explicit `is_error` wins, even when it is false; the content is judged only when the flag
  // is absent.
  const result: AgentEventOf<'tool_result'> = withoutUndefined({
    type: 'tool_result',
    toolUseId: block.tool_use_id,
    toolName: entry?.name,
    result: serializeResult(block.content),
    text: textOfBlocks(block.content),
    isError: block.is_error ?? isToolResultError(block.content),
    input: entry?.input,
    parentToolUseId,
  });
  return [result, ...(entry ? detectBackgroundEvents(result, entry, structured) : [])];
}

/** Each result, followed by the background events of its call. */
export function extractToolResults(
  blocks: ToolResultBlock[],
  sdkParentToolUseId: string | null,
  toolUseResultValue: unknown,
  toolIndex: ToolIndex,
): AgentEvent[] {
  if (blocks.length > 0)
    return blocks.flatMap((block) =>
      resultEvents(block, sdkParentToolUseId ?? undefined, toolUseResultValue, toolIndex),
    );
  // Only undefined means that there is no value. A null under a parent still becomes a result,
  // with empty text.
  if (toolUseResultValue === undefined) return [];
  // A bare value under a parent is the result of the parent call itself.
  if (sdkParentToolUseId)
    return resultEvents(
      { tool_use_id: sdkParentToolUseId, content: toolUseResultValue },
      undefined,
      toolUseResultValue,
      toolIndex,
    );
  debug('[tool-matching] Skipping orphaned fallback result (no parent, no index entry)');
  return [];
}
