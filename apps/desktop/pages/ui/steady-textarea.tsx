import {
  type ComponentProps,
  useImperativeHandle,
  useLayoutEffect,
  useReducer,
  useRef,
  useState,
} from 'react';

function show(field: HTMLTextAreaElement, value: string): void {
  const { value: before, selectionStart, selectionEnd } = field;
  const findPlace = (offset: number) =>
    value.startsWith(before.slice(0, offset)) ? offset : Math.max(0, offset + value.length - before.length);
  field.value = value;
  field.setSelectionRange(findPlace(selectionStart), findPlace(selectionEnd));
}

/** Whoever is in it stays there when somebody else changes the text before or behind them, and does not go to its end. */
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
    if (field.current && field.current.value !== value) show(field.current, value);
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
