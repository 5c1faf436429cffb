const NAMED_ENTITIES: Record<string, string> = { amp: '&', lt: '<', gt: '>', quot: '"', apos: "'" };

export function decodeEntities(text: string): string {
  return text.replace(/&(?:#(x[\da-f]+|\d+)|(amp|lt|gt|quot|apos));/gi, (entity, code?: string, name = '') =>
    code ? String.fromCodePoint(Number(`0${code}`)) : (NAMED_ENTITIES[name] ?? entity),
  );
}

/** The elements of these names, in order. None of those asked for may nest within itself. */
export function elements(xml: string, names: string): string[] {
  return xml.match(new RegExp(`<(${names})(?:\\s[^>]*?)?(?:/>|>.*?</\\1>)`, 'gs')) ?? [];
}

export function attribute(element: string, name: string): string {
  return new RegExp(`\\s${name}="([^"]*)"`).exec(element)?.[1] ?? '';
}
