/*
 * Walks the entries once and appends what each one shows to a single list, so the order of the
 * pushes is the order on screen. Calls and results are indexed beforehand, which lets a row placed
 * at its call carry a result from a later entry. User entries bring the results, assistant entries
 * the calls; cards that wait for their result pass between the two through `cardsAtResult`.
 */
import type { ContentBlock, ToolResultBlock, ToolUseBlock } from '@ostral/core/transcript/content-block';
import { blocksOf } from '@ostral/core/transcript/entry-blocks';
import type { AssistantEntry, SessionEntry, UserEntry } from '@ostral/core/transcript/session-entry';
import { isFinalAnswer, isFromUser, type Turn } from '@ostral/core/transcript/turns';
import { findRunningRows, findTurnEnds, hasUserExtras, isShownAssistantBlock } from './entry-rules';
import { indexToolCalls, type RunningWork } from './index-tool-calls';
import type { StateRenderingItem, UngroupedItem } from './render-item';
import { selectToolPresentation } from './tool-presentation';

/** Cuts the entries into runs of text, tool rows and cards, in the order in which they are shown. */
export function projectTranscriptItems(
  entries: readonly SessionEntry[],
  turns: readonly Turn[],
  work: RunningWork,
  stateRenderingItems: readonly StateRenderingItem[],
): UngroupedItem[] {
  // Must cover all entries before the walk starts, as `addCall` asks for results that come later.
  const calls = indexToolCalls(entries, findRunningRows(turns), work);
  const turnEnds = findTurnEnds(turns, work.isRunning);
  const items: UngroupedItem[] = [];
  // Cards held back at their call, by call id, until the walk reaches the result.
  const cardsAtResult = new Map<string, Extract<UngroupedItem, { kind: 'card' }>>();

  // One call may have several renderings. The kind is part of the key to tell them apart.
  function placeStateRenderings(callId: string): void {
    for (const item of stateRenderingItems) {
      if (item.sourceCallId === callId)
        items.push({ ...item, key: `${callId}:state-rendering:${item.kind}` });
    }
  }

  // Puts a call where it was made, as a plain row or a card. A suppressed call adds neither, yet
  // its state renderings are still placed.
  function addCall(toolUse: ToolUseBlock, writtenAt: AssistantEntry['timestamp']): void {
    const { id } = toolUse;
    const call = { toolUse, result: calls.results.get(id) };
    const presentation = selectToolPresentation(call);
    if (presentation === 'ordinary-tool') items.push(calls.rowOf(id, `${id}:tool`));
    else if (presentation !== 'suppressed') {
      const card = {
        kind: 'card',
        key: `${id}:${presentation.kind}`,
        card: presentation,
        writtenAt,
        ...call,
      } as const;
      // Such a card moves down to its result. Without a result it is shown at the call, since
      // nothing later in the walk would release it.
      if (presentation.primitive === 'result-rendering' && call.result) cardsAtResult.set(id, card);
      else items.push(card);
    }
    placeStateRenderings(id);
  }

  // Releases a held card, then adds a row only if the call itself is not among the entries;
  // otherwise the call has already placed its own.
  function addResult({ tool_use_id: id }: ToolResultBlock, key: string): void {
    const card = cardsAtResult.get(id);
    if (card) items.push(card);
    // Forgotten once placed, so a second result with the same id cannot show the card again.
    cardsAtResult.delete(id);
    if (calls.uses.has(id)) return;
    items.push(calls.rowOf(id, key));
    placeStateRenderings(id);
  }

  // Splits a message at its tool results: text, result, text gives a run, what the result adds,
  // and a second run. Results are handled even when the entry is not from the user, while its
  // other blocks are left out.
  function addUserEntry(entry: UserEntry): void {
    const blocks = blocksOf(entry);
    const isShown = isFromUser(entry);
    let run: ContentBlock[] = [];
    let runCount = 0;
    // The counter moves only when a run is added, so blocks appended later do not change the keys
    // of earlier runs. The item keeps the array itself, which is why a new run needs a new array.
    const addRun = () =>
      items.push({ kind: 'user', key: `${entry.uuid}:user:${runCount++}`, entry, blocks: run });

    for (const [position, block] of blocks.entries()) {
      if (block.type === 'tool_result') {
        if (run.length > 0) addRun();
        run = [];
        addResult(block, `${entry.uuid}:tool:${position}`);
      } else if (isShown) run.push(block);
    }
    // A message without blocks still gets an item, with an empty run, if it has attachments,
    // badges or a model routing to show.
    if (run.length > 0 || (isShown && blocks.length === 0 && hasUserExtras(entry))) addRun();
  }

  function addAssistantEntry(entry: AssistantEntry): void {
    let run: ContentBlock[] = [];
    let runCount = 0;
    // Does nothing for an empty run, so two calls in a row leave no blank item between them.
    function flush(isTurnEnd: boolean): void {
      if (run.length > 0)
        items.push({
          kind: 'assistant',
          key: `${entry.uuid}:assistant:${runCount++}`,
          entry,
          blocks: run,
          isTurnEnd,
        });
      run = [];
    }

    for (const block of blocksOf(entry)) {
      if (block.type === 'tool_use') {
        // The text before a call has to be placed first, or the call would appear above it. More
        // follows, so this run never ends the turn.
        flush(false);
        addCall(block, entry.timestamp);
      } else if (isShownAssistantBlock(block)) run.push(block);
    }
    // The condition reads `run` before `flush` empties it. Only the last run can end the turn, and
    // only with text in it: after text, call, text the second run may be marked, while closing
    // thoughts alone are not.
    flush((isFinalAnswer(entry) || turnEnds.has(entry)) && run.some(({ type }) => type === 'text'));
  }

  for (const entry of entries) {
    if (entry.type === 'user') addUserEntry(entry);
    else if (entry.type === 'assistant') addAssistantEntry(entry);
    else items.push({ kind: 'system', key: entry.uuid, entry });
  }
  return items;
}
