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

function Item({ item, options }: { item: TranscriptRenderItem; options: ItemOptions }) {
  switch (item.kind) {
    case 'user':
      return <UserMessageEntry entry={item.entry} blocks={item.blocks} {...options} />;
    case 'assistant':
      return (
        <AssistantEntry entry={item.entry} blocks={item.blocks} isTurnEnd={item.isTurnEnd} {...options} />
      );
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
export const TranscriptView = memo(function TranscriptView({
  projection,
  ...options
}: ItemOptions & { projection: TranscriptProjection }) {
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
        <div
          key={number}
          className={cn(
            '-mx-2 flex flex-col gap-2 px-2 py-1 [contain-intrinsic-height:auto_1200px]',
            number < chunks.length - LIVE_CHUNKS && '[content-visibility:auto]',
          )}
        >
          {items.map((item) => (
            <MemoizedItem key={item.key} item={item} options={options} />
          ))}
        </div>
      ))}
    </TaskContractContext>
  );
});
