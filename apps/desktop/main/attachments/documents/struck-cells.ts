import { posix } from 'node:path';
import { readParts } from './packed-parts';
import { attribute, elements } from './xml-elements';

/** Of a font, or of the part of a text. */
export const STRUCK = /<strike\b(?!\s+val="(?:0|false)")/;

/** The places in a table of looks, of fonts or of cells, that have a line through the text. */
function struckPlaces(styles: string, table: string, look: string, isStruck: (look: string) => boolean) {
  const looks = elements(elements(styles, table)[0] ?? '', look);
  return new Set(looks.flatMap((xml, place) => (isStruck(xml) ? String(place) : [])));
}

/**
 * For each sheet, the cells whose text is struck out, such as "B7". The library reads no fonts, and an item that is off
 * the list would count like the others.
 */
export function readStruckCells(bytes: Buffer): Set<string>[] {
  const [styles = ''] = readParts(bytes, /^xl\/styles\.xml$/).values();
  const fonts = struckPlaces(styles, 'fonts', 'font', (font) => STRUCK.test(font));
  const looks = struckPlaces(styles, 'cellXfs', 'xf', (xf) => fonts.has(attribute(xf, 'fontId')));
  if (looks.size === 0) return [];

  const parts = readParts(bytes, /^xl\/.*\.(?:xml|rels)$/);
  const read = (path: string) => parts.get(path) ?? '';
  const links = elements(read('xl/_rels/workbook.xml.rels'), 'Relationship');
  return elements(read('xl/workbook.xml'), 'sheet').map((sheet) => {
    const link = links.find((xml) => attribute(xml, 'Id') === attribute(sheet, 'r:id')) ?? '';
    const cells = read(posix.resolve('/xl', attribute(link, 'Target')).slice(1)).match(/<c\s[^>]*>/g) ?? [];
    return new Set(cells.flatMap((cell) => (looks.has(attribute(cell, 's')) ? attribute(cell, 'r') : [])));
  });
}
