/** A copy of the record in which absent fields are left out instead of set to undefined. */
export function withoutUndefined<T extends object>(record: T): T {
  const copy = { ...record };
  for (const key in copy) if (copy[key] === undefined) delete copy[key];
  return copy;
}
