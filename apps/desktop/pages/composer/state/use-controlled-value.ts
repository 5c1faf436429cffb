import { type RefObject, useInsertionEffect, useRef, useState } from 'react';

/**
 * A value that an owner may control, but that is committed here first. A commit wins until the owner hands down
 * another value. The reference follows a commit at once, without waiting for the render.
 */
export function useControlledValue<Value>(
  ownerValue: Value | undefined,
  initialValue: Value,
): [Value, (value: Value) => void, Readonly<RefObject<Value>>] {
  const [state, setState] = useState({ ownerValue, value: ownerValue ?? initialValue });
  if (state.ownerValue !== ownerValue) setState({ ownerValue, value: ownerValue ?? state.value });

  const latest = useRef(state.value);
  useInsertionEffect(() => {
    latest.current = state.value;
  }, [state]);

  function commit(value: Value): void {
    latest.current = value;
    setState((current) => ({ ...current, value }));
  }
  return [state.value, commit, latest];
}
