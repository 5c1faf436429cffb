/*
 * Looks up Word styles by id, for their names and for properties that they have themselves or
 * inherit. The map is built once, when the styles are read.
 */
import { findAll, valueAt, type XmlElement } from './xml-tree';

export type WordStyles = ReturnType<typeof readWordStyles>;

export function readWordStyles(styles: XmlElement | undefined) {
  const byId = new Map(findAll(styles, 'w:style').map((style) => [style.attributes['w:styleId'], style]));
  return {
    nameOf: (id: string | undefined) => valueAt(byId.get(id), 'w:name') ?? id ?? '',
    /** A style takes from those that it is based on what it does not say itself. */
    find<T>(id: string | undefined, read: (style: XmlElement) => T | undefined): T | undefined {
      // Styles that are based on each other in a circle would otherwise keep the loop going
      // forever.
      const seen = new Set<XmlElement>();
      for (
        let style = byId.get(id);
        style && !seen.has(style);
        style = byId.get(valueAt(style, 'w:basedOn'))
      ) {
        const found = read(style);
        if (found !== undefined) return found;
        seen.add(style);
      }
      return undefined;
    },
  };
}
