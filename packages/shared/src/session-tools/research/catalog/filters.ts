// The shapes in which the service takes its filters. Each is undefined, and so not sent, when it was not given.

export function givenText(text: string | undefined): string | undefined {
  return text || undefined;
}

export function givenList<Item>(list: Item[] | undefined): Item[] | undefined {
  return list?.length ? list : undefined;
}

export function givenFields<Fields extends object>(fields: Fields): Fields | undefined {
  return Object.values(fields).some((value) => value !== undefined) ? fields : undefined;
}

export function anyOf(list: unknown[] | undefined) {
  return givenFields({ anyOf: givenList(list) });
}

export function bounds<Bound>(lowerBound: Bound | undefined, upperBound: Bound | undefined) {
  return givenFields({ lowerBound, upperBound });
}

/** The refusal for a range whose arguments are `${name}Min` and `${name}Max`, when it is reversed. */
export function reversedRange(
  name: string,
  min: number | undefined,
  max: number | undefined,
): { error: string } | undefined {
  if (min === undefined || max === undefined || min <= max) return undefined;
  return { error: `${name}Min (${min}) must be ≤ ${name}Max (${max}).` };
}
