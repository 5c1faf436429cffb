/*
 * Puts the pager and the fullscreen button into the header of a block's card, and above the card a
 * note about the active file. It holds no state: the caller owns the index and hears of paging
 * through `onSelect`.
 */
import type { ComponentProps } from 'react';
import { BlockFrame, FullscreenButton } from '../frame/block-frame';
import { NewerFileNote } from '../frame/newer-file-note';
import type { PreviewItem } from './preview-block-spec';
import { PreviewItemPager } from './preview-item-pager';

/**
 * The frame fills `actions` itself, and a div's own `onSelect` takes an event, which would clash
 * with the one here that takes an index.
 */
interface PreviewBlockFrameProps extends Omit<ComponentProps<typeof BlockFrame>, 'actions' | 'onSelect'> {
  items: PreviewItem[];
  activeIndex: number;
  onSelect: (index: number) => void;
  onExpand: () => void;
}

/** The card of a block that shows one of several files. */
export function PreviewBlockFrame({
  items,
  activeIndex,
  onSelect,
  onExpand,
  ...frame
}: PreviewBlockFrameProps) {
  return (
    <>
      <NewerFileNote path={items[activeIndex]?.src} />
      <BlockFrame
        actions={
          <>
            <PreviewItemPager items={items} activeIndex={activeIndex} onSelect={onSelect} />
            <FullscreenButton alwaysVisible={items.length > 1} onClick={onExpand} />
          </>
        }
        {...frame}
      />
    </>
  );
}
