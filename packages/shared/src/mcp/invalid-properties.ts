/*
 * Walks a JSON schema recursively and lists each property name it reaches that fails the pattern,
 * together with the path that leads there. A value that is not a record yields an empty list, so
 * absent keywords need no check of their own.
 */
import { isRecord } from '@ostral/core/json/is-record';

/** The model provider refuses a whole request when one tool has a property named otherwise. */
export const ANTHROPIC_PROPERTY_NAME_PATTERN = /^[a-zA-Z0-9_.-]{1,64}$/;

const entriesOf = (value: unknown) => (isRecord(value) ? Object.entries(value) : []);

export function findInvalidProperties(schema: unknown, path = ''): { path: string; key: string }[] {
  if (!isRecord(schema)) return [];
  const child = (name: string) => (path ? `${path}.${name}` : name);
  // The angle brackets set a schema keyword apart from a real property: a bad "a b" in the second
  // `oneOf` option at the root is reported at "<oneOf[1]>.a b".
  const within = (label: string, inner: unknown) => findInvalidProperties(inner, child(`<${label}>`));
  return [
    ...entriesOf(schema.properties).flatMap(([key, inner]) => [
      ...(ANTHROPIC_PROPERTY_NAME_PATTERN.test(key) ? [] : [{ path: child(key), key }]),
      ...findInvalidProperties(inner, child(key)),
    ]),
    ...findInvalidProperties(schema.items, `${path}[]`),
    ...within('additionalProperties', schema.additionalProperties),
    ...['anyOf', 'oneOf', 'allOf'].flatMap((name) => {
      const options = schema[name];
      return Array.isArray(options)
        ? options.flatMap((inner, index) => within(`${name}[${index}]`, inner))
        : [];
    }),
    ...['$defs', 'definitions'].flatMap((section) =>
      entriesOf(schema[section]).flatMap(([name, inner]) => within(`${section}.${name}`, inner)),
    ),
    ...within('not', schema.not),
  ];
}
