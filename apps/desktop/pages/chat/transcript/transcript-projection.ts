import type { SessionEntry } from '@ostral/core/transcript/session-entry';
import { readTurns } from '@ostral/core/transcript/turns';
import { isShownSystemEntry } from '../system/system-rows';
import { isAwaitingModelOutput } from './entry-rules';
import type { RunningWork } from './index-tool-calls';
import { projectTranscriptItems } from './project-transcript-items';
import {
  isNestedItem,
  isThoughts,
  type StateRenderingItem,
  type TranscriptRenderItem,
  type UngroupedItem,
} from './render-item';
import { buildTaskContractPresentation, type TaskContractPresentation } from './task-contract-presentation';

export interface TranscriptProjection {
  renderItems: TranscriptRenderItem[];
  taskContractPresentation: TaskContractPresentation;
}

/** It holds no streamed text, so that a delta is no reason to project again. */
interface ProjectionInput extends Partial<RunningWork> {
  entries: readonly SessionEntry[];
  isStreaming?: boolean;
  stateRenderingItems?: readonly StateRenderingItem[];
}

/**
 * Neighbouring rows share a group. It is keyed by its first call, whose id is known before its entry's uuid. What the
 * agent thought between two calls is known only once the turn has ended. It goes ahead of their group, which stays whole.
 */
function groupToolRows(items: readonly UngroupedItem[]): TranscriptRenderItem[] {
  const grouped: TranscriptRenderItem[] = [];
  const add = (item: TranscriptRenderItem) => {
    const previous = grouped.at(-1);
    if (isThoughts(item) && isThoughts(previous)) previous.blocks.push(...item.blocks);
    else grouped.push(item);
  };
  for (const item of items) {
    if (item.kind !== 'tool') {
      add(item);
      continue;
    }
    const thoughts = isThoughts(grouped.at(-1)) && grouped.at(-2)?.kind === 'tool-group' && grouped.pop();
    const group = grouped.at(-1)?.kind === 'tool-group' ? grouped.pop() : undefined;
    if (thoughts) add(thoughts);
    if (group?.kind === 'tool-group') group.rows.push(item);
    grouped.push(group ?? { kind: 'tool-group', key: `${item.key}:group`, rows: [item] });
  }
  return grouped;
}

/**
 * Keys each reply by its place after the last tool call. The streamed text and the entry that it becomes are then one
 * view, whose tables stay sorted and whose height never collapses. What sub-agents do meanwhile moves no reply.
 */
function keyRepliesByPlace(items: readonly UngroupedItem[]): UngroupedItem[] {
  let anchor = 'start';
  let count = 0;
  return items.map((item) => {
    if (isNestedItem(item)) return item;
    if (item.kind === 'tool') [anchor, count] = [item.key, 0];
    const isReply =
      item.kind === 'streaming' ||
      (item.kind === 'assistant' && item.blocks.some(({ type }) => type === 'text'));
    return isReply ? { ...item, key: `${anchor}:reply:${count++}` } : item;
  });
}

function markDayEnds(items: readonly UngroupedItem[]): void {
  let dayOfNext = '';
  for (const item of items.toReversed()) {
    if (item.kind !== 'assistant' || !item.isTurnEnd) continue;
    const day = new Date(item.entry.timestamp ?? '').toDateString();
    item.isDayEnd = day !== dayOfNext;
    dayOfNext = day;
  }
}

export function buildTranscriptProjection(input: ProjectionInput): TranscriptProjection {
  const { isRunning = false, isStreaming = false, backgroundTasks = [], stateRenderingItems = [] } = input;
  // A row that draws nothing must not split a group.
  const entries = input.entries.filter((entry) => entry.type !== 'system' || isShownSystemEntry(entry));
  const turns = readTurns(input.entries, isRunning);
  const items = projectTranscriptItems(entries, turns, { isRunning, backgroundTasks }, stateRenderingItems);
  markDayEnds(items);
  if (isStreaming) items.push({ kind: 'streaming', key: 'streaming' });
  const renderItems = groupToolRows(keyRepliesByPlace(items));
  if (isRunning && !isStreaming && isAwaitingModelOutput(turns.at(-1))) {
    renderItems.push({ kind: 'awaiting-model-output', key: 'runtime:state-rendering:awaiting-model-output' });
  }
  return { renderItems, taskContractPresentation: buildTaskContractPresentation(entries) };
}
