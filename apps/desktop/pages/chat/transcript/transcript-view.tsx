import { memo, useEffect, useLayoutEffect, useMemo, useState } from 'react';
import { shallow } from 'zustand/shallow';
import { AssistantEntry } from '../messages/assistant-entry';
import { UserMessageEntry } from '../messages/user-message-entry';
import { SystemEntryView } from '../system/system-rows';
import { TaskContractContext } from '../system/task-contract-context';
import { ToolGroup } from '../tools/tool-group';
import { chunkItems, groupIntoSections, type ItemChunk } from './chunk-items';
import { isSameItem } from './is-same-item';
import type { TranscriptRenderItem } from './render-item';
import { SkippableBlock } from './skippable-block';
import type { TranscriptHandlers } from './transcript-handlers';
import { TranscriptPrimitiveView } from './transcript-primitive-view';
import type { TranscriptProjection } from './transcript-projection';

const ESTIMATED_CHUNK_HEIGHT = 600;
/** The newest chunks are drawn at once and are always laid out. */
const LIVE_CHUNKS = 2;
/** Until the older chunks are drawn, neither scrolling nor find in page reaches them. */
const CHUNKS_PER_FRAME = 2;

interface ItemOptions extends TranscriptHandlers {
  sessionId?: string;
  toolCallsExpandedByDefault?: boolean;
}

interface ChunkProps {
  items: TranscriptRenderItem[];
  isLive: boolean;
  options: ItemOptions;
}

function Item({ item, options }: { item: TranscriptRenderItem; options: ItemOptions }) {
  switch (item.kind) {
    case 'user':
      return <UserMessageEntry entry={item.entry} blocks={item.blocks} {...options} />;
    case 'assistant':
    case 'streaming':
      return <AssistantEntry item={item} {...options} />;
    case 'system':
      return <SystemEntryView entry={item.entry} />;
    case 'tool-group':
      return (
        <ToolGroup
          rows={item.rows}
          defaultExpanded={options.toolCallsExpandedByDefault}
          onOpenToolDetails={options.onOpenToolDetails}
        />
      );
    default:
      return <TranscriptPrimitiveView item={item} />;
  }
}

const MemoizedItem = memo(
  Item,
  (before, after) => shallow(before.options, after.options) && isSameItem(before.item, after.item),
);

function Chunk({ items, isLive, options }: ChunkProps) {
  return (
    <SkippableBlock
      isLive={isLive}
      estimatedHeight={ESTIMATED_CHUNK_HEIGHT}
      className="flex flex-col gap-2 py-1"
    >
      {items.map((item) => (
        <MemoizedItem key={item.key} item={item} options={options} />
      ))}
    </SkippableBlock>
  );
}

const MemoizedChunk = memo(
  Chunk,
  (before, after) =>
    before.items === after.items && before.isLive === after.isLive && shallow(before.options, after.options),
);

function findFirstChunk(chunks: readonly ItemChunk[], itemCount: number): number {
  const countFrom = (first: number) => chunks.slice(first).flatMap(({ items }) => items).length;
  let first = Math.max(0, chunks.length - LIVE_CHUNKS);
  while (first > 0 && countFrom(first) < itemCount) first -= 1;
  return first;
}

/** The first chunk to draw. It moves back a little each frame, so that opening a long chat never blocks the page. */
function useFirstDrawnChunk(chunks: readonly ItemChunk[], drawnAtOnce: number): number {
  const [first, setFirst] = useState(() => findFirstChunk(chunks, drawnAtOnce));
  useEffect(() => {
    if (first === 0) return;
    const frame = requestAnimationFrame(() => setFirst(Math.max(0, first - CHUNKS_PER_FRAME)));
    return () => cancelAnimationFrame(frame);
  }, [first]);
  return first;
}

interface TranscriptViewProps extends ItemOptions {
  projection: TranscriptProjection;
  /** How many of the newest items must be there from the start. */
  drawnAtOnce?: number;
  onOlderRowsDrawn?: () => void;
  /** Called while the rows still stand. */
  onLeave?: () => void;
}

/**
 * The message column. Every item ends up in the document, where find in page reaches it, but the browser lays out
 * older chunks only while they are near the view. It checks on every frame which ones are, so they lie in sections
 * that it can pass over whole.
 */
export function TranscriptView({
  projection,
  drawnAtOnce = 0,
  onOlderRowsDrawn,
  onLeave,
  ...options
}: TranscriptViewProps) {
  const { renderItems, taskContractPresentation } = projection;
  const chunks = useMemo(() => chunkItems(renderItems), [renderItems]);
  const firstDrawn = useFirstDrawnChunk(chunks, drawnAtOnce);
  useLayoutEffect(() => onOlderRowsDrawn?.(), [onOlderRowsDrawn, firstDrawn]);
  useLayoutEffect(() => onLeave, [onLeave]);
  const isLive = ({ number }: ItemChunk) => number >= chunks.length - LIVE_CHUNKS;
  return (
    <TaskContractContext value={taskContractPresentation}>
      {groupIntoSections(chunks.slice(firstDrawn)).map(([section, members]) => (
        <SkippableBlock
          key={section}
          isLive={members.some(isLive)}
          estimatedHeight={members.length * ESTIMATED_CHUNK_HEIGHT}
        >
          {members.map((chunk) => (
            <MemoizedChunk key={chunk.number} items={chunk.items} isLive={isLive(chunk)} options={options} />
          ))}
        </SkippableBlock>
      ))}
    </TaskContractContext>
  );
}
