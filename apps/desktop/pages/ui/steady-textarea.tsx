import {
  type ComponentProps,
  useImperativeHandle,
  useLayoutEffect,
  useReducer,
  useRef,
  useState,
} from 'react';
import { matchPlaces } from './match-places';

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
  useLayoutEffect(() => {
    const { current } = field;
    if (!current || current.value === value) return;
    const { selectionStart, selectionEnd } = current;
    const findPlace = matchPlaces(current.value, value);
    current.value = value;
    current.setSelectionRange(findPlace(selectionStart), findPlace(selectionEnd));
  });
  return (
    <textarea
      {...props}
      ref={field}
      dir="auto"
      // React would put the caret at the end.
      defaultValue={first}
      onChange={(event) => {
        onChange?.(event);
        compare();
      }}
    />
  );
}
