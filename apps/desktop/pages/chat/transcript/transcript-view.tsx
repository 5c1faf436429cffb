import type { StreamingText } from '@ostral/core/sessions/session-runtime-projection';
import { memo, useEffect, useMemo, useState } from 'react';
import { shallow } from 'zustand/shallow';
import { cn } from '../../ui/cn';
import { AssistantEntry } from '../messages/assistant-entry';
import { UserMessageEntry } from '../messages/user-message-entry';
import { SystemEntryView } from '../system/system-rows';
import { TaskContractContext } from '../system/task-contract-context';
import { ToolGroup } from '../tools/tool-group';
import { isSameItem } from './is-same-item';
import type { TranscriptRenderItem } from './render-item';
import type { TranscriptHandlers } from './transcript-handlers';
import { TranscriptPrimitiveView } from './transcript-primitive-view';
import type { TranscriptProjection } from './transcript-projection';

const CHUNK_SIZE = 20;
/** The newest chunks are drawn at once and are always laid out. */
const LIVE_CHUNKS = 2;

interface ItemOptions extends TranscriptHandlers {
  toolCallsExpandedByDefault?: boolean;
}

/** The streamed text is handed to the last chunk and its last item alone, so a delta draws nothing else. */
interface DrawingProps {
  options: ItemOptions;
  streaming?: StreamingText | null;
}

function hasSameDrawing(before: DrawingProps, after: DrawingProps): boolean {
  return before.streaming === after.streaming && shallow(before.options, after.options);
}

function Item({ item, options, streaming }: DrawingProps & { item: TranscriptRenderItem }) {
  switch (item.kind) {
    case 'user':
      return <UserMessageEntry entry={item.entry} blocks={item.blocks} {...options} />;
    case 'assistant':
    case 'streaming':
      return <AssistantEntry item={item} streaming={streaming} {...options} />;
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
  (before, after) => hasSameDrawing(before, after) && isSameItem(before.item, after.item),
);

function Chunk({
  items,
  isLive,
  options,
  streaming,
}: DrawingProps & { items: TranscriptRenderItem[]; isLive: boolean }) {
  return (
    <div
      className={cn(
        '-mx-2 flex flex-col gap-2 px-2 py-1 [contain-intrinsic-height:auto_1200px]',
        !isLive && '[content-visibility:auto]',
      )}
    >
      {items.map((item) => (
        <MemoizedItem
          key={item.key}
          item={item}
          options={options}
          streaming={item.kind === 'streaming' ? streaming : null}
        />
      ))}
    </div>
  );
}

const MemoizedChunk = memo(
  Chunk,
  (before, after) =>
    before.items === after.items && before.isLive === after.isLive && hasSameDrawing(before, after),
);

/** The first chunk to draw. It moves back one chunk a frame, so that opening a long chat never blocks the page. */
function useFirstDrawnChunk(chunkCount: number): number {
  const [first, setFirst] = useState(Math.max(0, chunkCount - LIVE_CHUNKS));
  useEffect(() => {
    if (first === 0) return;
    const frame = requestAnimationFrame(() => setFirst(first - 1));
    return () => cancelAnimationFrame(frame);
  }, [first]);
  return first;
}

/**
 * The message column. Every item ends up in the document, where find in page reaches it, but the browser lays out
 * older chunks only while they are near the view.
 */
export function TranscriptView({
  projection,
  streaming,
  ...options
}: ItemOptions & { projection: TranscriptProjection; streaming?: StreamingText | null }) {
  const { renderItems, taskContractPresentation } = projection;
  const chunks = useMemo(
    () =>
      Array.from({ length: Math.ceil(renderItems.length / CHUNK_SIZE) }, (_, number) => ({
        number,
        items: renderItems.slice(number * CHUNK_SIZE, (number + 1) * CHUNK_SIZE),
      })),
    [renderItems],
  );
  const firstDrawn = useFirstDrawnChunk(chunks.length);
  return (
    <TaskContractContext value={taskContractPresentation}>
      {chunks.slice(firstDrawn).map(({ number, items }) => (
        <MemoizedChunk
          key={number}
          items={items}
          isLive={number >= chunks.length - LIVE_CHUNKS}
          options={options}
          streaming={number === chunks.length - 1 ? streaming : null}
        />
      ))}
    </TaskContractContext>
  );
}
