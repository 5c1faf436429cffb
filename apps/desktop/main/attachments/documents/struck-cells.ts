import { posix } from 'node:path';
import { strFromU8, unzipSync } from 'fflate';
import { attribute, elements } from './xml-elements';

const STRUCK = /<strike\b(?!\s+val="(?:0|false)")/;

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
  if (!bytes.subarray(0, 2).equals(Buffer.from('PK'))) return [];
  const read = (path: string) => {
    const parts = unzipSync(bytes, { filter: ({ name }) => name === path });
    return strFromU8(parts[path] ?? new Uint8Array());
  };
  const styles = read('xl/styles.xml');
  const fonts = struckPlaces(styles, 'fonts', 'font', (font) => STRUCK.test(font));
  const looks = struckPlaces(styles, 'cellXfs', 'xf', (xf) => fonts.has(attribute(xf, 'fontId')));
  if (looks.size === 0) return [];

  const links = elements(read('xl/_rels/workbook.xml.rels'), 'Relationship');
  return elements(read('xl/workbook.xml'), 'sheet').map((sheet) => {
    const link = links.find((xml) => attribute(xml, 'Id') === attribute(sheet, 'r:id')) ?? '';
    const cells = read(posix.resolve('/xl', attribute(link, 'Target')).slice(1)).match(/<c\s[^>]*>/g) ?? [];
    return new Set(cells.flatMap((cell) => (looks.has(attribute(cell, 's')) ? attribute(cell, 'r') : [])));
  });
}
