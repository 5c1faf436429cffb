import { type RefObject, useInsertionEffect, useRef } from 'react';

/** A reference to the value of the latest render, for callbacks that are registered only once. */
export function useLatest<Value>(value: Value): Readonly<RefObject<Value>> {
  const ref = useRef(value);
  useInsertionEffect(() => {
    ref.current = value;
  });
  return ref;
}
