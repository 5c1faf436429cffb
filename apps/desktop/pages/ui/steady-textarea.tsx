import {
  type ComponentProps,
  type SyntheticEvent,
  useImperativeHandle,
  useLayoutEffect,
  useReducer,
  useRef,
  useState,
} from 'react';
import { heldRevision } from './double-press';
import { matchPlaces } from './match-places';

interface Place {
  text: string;
  start: number;
  end: number;
}

const placeIn = ({ value, selectionStart, selectionEnd }: HTMLTextAreaElement): Place => ({
  text: value,
  start: selectionStart,
  end: selectionEnd,
});

/** What an input method, as for Japanese, has made of the words that were selected when it began. */
const composedIn = ({ value }: HTMLTextAreaElement, { text, start, end }: Place): Place => ({
  text: value,
  start,
  end: end + value.length - text.length,
});

function show(field: HTMLTextAreaElement, value: string, { text, start, end }: Place): void {
  const findPlace = matchPlaces(text, value);
  field.value = value;
  field.setSelectionRange(findPlace(start), findPlace(end));
}

/** Whoever is in it stays beside the same words when somebody else changes the text, and does not go to its end. */
export function SteadyTextarea({
  value,
  onChange,
  ref,
  ...props
}: Omit<ComponentProps<'textarea'>, 'value'> & { value: string }) {
  const field = useRef<HTMLTextAreaElement>(null);
  useImperativeHandle<HTMLTextAreaElement | null, HTMLTextAreaElement | null>(ref, () => field.current);
  const [first] = useState(value);
  const [, compare] = useReducer((count: number) => count + 1, 0);
  // Whoever comes into it goes on behind its text.
  useLayoutEffect(() => field.current?.setSelectionRange(first.length, first.length), [first]);
  const begun = useRef<Place>(undefined);
  /** Another text waits until the word is finished. It has the part that had been composed by then, too. */
  const outdated = useRef<Place>(undefined);
  useLayoutEffect(() => {
    const { current } = field;
    if (!current || current.value === value) return;
    if (begun.current) outdated.current ??= composedIn(current, begun.current);
    else show(current, value, placeIn(current));
  });

  function finishWord({ currentTarget }: SyntheticEvent<HTMLTextAreaElement>): void {
    const word = begun.current && composedIn(currentTarget, begun.current);
    const place = outdated.current;
    begun.current = undefined;
    outdated.current = undefined;
    if (!word || !place) return;
    show(currentTarget, value, place);
    heldRevision.shownAt = performance.now();
    document.execCommand('insertText', false, word.text.slice(word.start, word.end));
  }

  return (
    <textarea
      {...props}
      ref={field}
      dir="auto"
      // React would put the caret at the end.
      defaultValue={first}
      onCompositionStart={({ currentTarget }) => {
        begun.current = placeIn(currentTarget);
      }}
      onCompositionEnd={finishWord}
      onMouseDown={finishWord}
      onChange={(event) => {
        if (!outdated.current) onChange?.(event);
        compare();
      }}
    />
  );
}
