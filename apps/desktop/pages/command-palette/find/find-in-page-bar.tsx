/*
 * Shows a find bar and keeps the matches in the page up to date while it is open. Typing looks up
 * the ranges at once and stores them with the query and the active index in one Search, from which
 * the highlights and the counter follow. After a pause in typing, texts that are not drawn yet are
 * asked for, and changes to the page renew the ranges on a timer. Typing and stepping put a new
 * move object into the Search, which scrolls the view; a mere refresh does not.
 */
import { ChevronDown, ChevronUp, X } from 'lucide-react';
import {
  type Dispatch,
  type KeyboardEvent,
  type SetStateAction,
  useCallback,
  useEffect,
  useRef,
  useState,
} from 'react';
import { createPortal } from 'react-dom';
import { ipcClient } from '../../bridge-client/ipc-client';
import { useRegisterAction } from '../../keyboard/action-registry-provider';
import { drawTextsWith } from '../../rich-content/markdown/far-text';
import { useFindBarPlace } from '../../rich-content/preview/find-bar-place';
import { phrasePattern, useSoughtText } from '../../stores/app/sought-text-store';
import { IconButton } from '../../ui/icon-button';
import { ownsEscape } from '../../ui/owns-escape';
import { findTextRanges, showMatch } from './find-text-ranges';
import { paintMatches } from './paint-matches';

const TYPING_PAUSE_MS = 200;
const REFRESH_INTERVAL_MS = 500;

interface Search {
  query: string;
  ranges: StaticRangeInit[];
  activeIndex: number;
  /** A new one moves the view to the active match, once. Matches that are only looked up again keep the old one. */
  move: object;
}

/**
 * Also stands for the closed bar. As one constant it keeps the effects from running again at each
 * render.
 */
const NO_SEARCH: Search = { query: '', ranges: [], activeIndex: 0, move: {} };

function useHighlights({ ranges, activeIndex, move }: Search): void {
  const lastMove = useRef(NO_SEARCH.move);
  useEffect(() => {
    const active = ranges[activeIndex];
    if (!active) return;
    const clear = paintMatches(ranges, active);
    if (move !== lastMove.current) showMatch(active);
    // Reached only with an active match. A query that finds nothing yet keeps its move pending, so
    // the view still goes to the first match that a refresh brings.
    lastMove.current = move;
    return clear;
  }, [ranges, activeIndex, move]);
}

/** Has every text drawn that holds the query, and follows the page, since a match goes with its element. */
function useFreshMatches(query: string, setSearch: Dispatch<SetStateAction<Search>>): void {
  useEffect(() => {
    // Closing the bar also leads here, since the query then reads as empty.
    if (!query) return useSoughtText.setState({ pattern: null });
    const searchAgain = (newMove?: object) =>
      setSearch(({ activeIndex, move }) => {
        // The index is kept but held within the new list: 7 becomes 4 when five matches are left,
        // and 0 when there are none.
        const ranges = findTextRanges(query);
        return {
          query,
          ranges,
          activeIndex: Math.max(0, Math.min(activeIndex, ranges.length - 1)),
          move: newMove ?? move,
        };
      });
    let stopDrawing = () => {};
    const pause = setTimeout(() => {
      useSoughtText.setState({ pattern: phrasePattern(query) });
      stopDrawing = drawTextsWith(query, () => searchAgain({}));
    }, TYPING_PAUSE_MS);

    let refresh: ReturnType<typeof setTimeout> | undefined;
    const refreshSoon = () => {
      // A running timer is kept, not restarted, so a page that changes without pause is still
      // searched again.
      refresh ??= setTimeout(() => {
        refresh = undefined;
        searchAgain();
      }, REFRESH_INTERVAL_MS);
    };
    const observer = new MutationObserver(refreshSoon);
    observer.observe(document.body, { childList: true, subtree: true, attributeFilter: ['data-loading'] });
    // An HTML page that is shown here comes after its frame.
    document.body.addEventListener('load', refreshSoon, { capture: true });
    return () => {
      clearTimeout(pause);
      // A refresh left running would write the old query back over a newer one, or into a closed
      // bar.
      clearTimeout(refresh);
      stopDrawing();
      observer.disconnect();
      document.body.removeEventListener('load', refreshSoon, { capture: true });
    };
  }, [query, setSearch]);
}

export function FindInPageBar() {
  const place = useFindBarPlace();
  /** Undefined once it is closed. It goes with the view in which it was opened. */
  const [openedIn, setOpenedIn] = useState<typeof place>();
  // When the place changes, the two differ and the bar counts as closed without close having run.
  const open = openedIn === place;
  const [search, setSearch] = useState(NO_SEARCH);
  const input = useRef<HTMLInputElement>(null);
  /** Where the focus last came from. The user may have written in several texts since the bar was opened. */
  const returnFocusTo = useRef<Element | null>(null);
  const { query } = open ? search : NO_SEARCH;
  const count = search.ranges.length;

  const show = useCallback(() => {
    setOpenedIn(place);
    // Serves a bar that is already open. In a closed one the input does not exist yet, and the
    // effect on open focuses it.
    input.current?.focus();
    input.current?.select();
  }, [place]);
  useRegisterAction('app.find', show);
  useEffect(() => ipcClient.onMenuFind(show), [show]);
  useEffect(() => {
    if (open) input.current?.focus();
  }, [open]);
  useHighlights(open ? search : NO_SEARCH);
  useFreshMatches(query, setSearch);

  /** The user goes on at the match, and in a text that they were writing also with the caret. */
  function close(): void {
    setOpenedIn(undefined);
    setSearch(NO_SEARCH);
    const last = returnFocusTo.current;
    // Without scrolling, so that the view stays at the match.
    if (last instanceof HTMLElement) last.focus({ preventScroll: true });
    // Still the matches of this render; the reset above takes effect with the next one.
    const match = search.ranges[search.activeIndex];
    if (match && last?.contains(match.startContainer))
      getSelection()?.setBaseAndExtent(
        match.startContainer,
        match.startOffset,
        match.endContainer,
        match.endOffset,
      );
    // Otherwise a later opening with nothing focused would return to this old element.
    returnFocusTo.current = null;
  }

  function step(direction: 1 | -1): void {
    // Adding the count keeps the remainder from going negative: with five matches, a step back
    // from 0 gives 4, and a step on from 4 gives 0.
    if (count > 0)
      setSearch({
        query,
        ranges: search.ranges,
        activeIndex: (search.activeIndex + direction + count) % count,
        move: {},
      });
  }

  function onKeyDown(event: KeyboardEvent): void {
    // Enter and Escape belong to the input method while it composes.
    if (event.nativeEvent.isComposing) return;
    // On a button, Enter presses that button instead.
    if (event.key === 'Enter' && event.target === input.current) step(event.shiftKey ? -1 : 1);
    if (event.key !== 'Escape') return;
    event.stopPropagation();
    close();
  }

  if (!open) return null;
  // Read at render time. When the attribute goes, the observer has the search renewed, and with it
  // this line.
  const isRead = count > 0 || !document.querySelector('.pdf-text-layer[data-loading]');
  const bar = (
    <search
      data-find-bar
      {...ownsEscape}
      onKeyDown={onKeyDown}
      onFocus={({ currentTarget, relatedTarget }) => {
        // Moves between the controls of the bar do not count, nor does a focus that comes from
        // nowhere.
        if (relatedTarget && !currentTarget.contains(relatedTarget)) returnFocusTo.current = relatedTarget;
      }}
      className="titlebar-no-drag fixed top-14 right-5 z-dropdown flex animate-pop-in items-center gap-0.5 rounded-lg bg-popover-solid py-1 pr-1 pl-3 shadow-floating"
    >
      <input
        dir="auto"
        ref={input}
        aria-label="Find in page"
        placeholder="Find…"
        value={search.query}
        onChange={({ target }) =>
          setSearch({ query: target.value, ranges: findTextRanges(target.value), activeIndex: 0, move: {} })
        }
        className="w-44 bg-transparent text-sm outline-none placeholder:text-muted-foreground"
      />
      <output className="min-w-14 pr-1.5 text-right text-muted-foreground text-xs tabular-nums">
        {search.query && (isRead ? `${count > 0 ? search.activeIndex + 1 : 0} of ${count}` : 'Searching…')}
      </output>
      <IconButton
        data-stepper
        label="Previous match"
        size="sm"
        disabled={count === 0}
        onClick={() => step(-1)}
      >
        <ChevronUp />
      </IconButton>
      <IconButton data-stepper label="Next match" size="sm" disabled={count === 0} onClick={() => step(1)}>
        <ChevronDown />
      </IconButton>
      <IconButton label="Close find bar" size="sm" onClick={close}>
        <X />
      </IconButton>
    </search>
  );
  // The search takes its texts from the dialog around the bar, if there is one, so this place also
  // decides what is searched.
  return place ? createPortal(bar, place) : bar;
}
