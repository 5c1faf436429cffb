/** The given keys of `source`, also those without a value: spread over a record, they clear its fields. */
export function pick<T extends object, K extends keyof T>(source: T, keys: readonly K[]): Pick<T, K> {
  const picked = {} as Pick<T, K>;
  for (const key of keys) picked[key] = source[key];
  return picked;
}

/** The given keys of `source` that have a value, in the order of `keys`. */
export function pickDefined<T extends object, K extends keyof T>(source: T, keys: readonly K[]): Pick<T, K> {
  return pick(
    source,
    keys.filter((key) => source[key] !== undefined),
  );
}

/** The given keys that `source` has, with or without a value. */
export function pickPresent<T extends object, K extends keyof T>(source: T, keys: readonly K[]): Pick<T, K> {
  return pick(
    source,
    keys.filter((key) => key in source),
  );
}
