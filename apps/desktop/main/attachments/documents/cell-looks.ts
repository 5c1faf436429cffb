import { posix } from 'node:path';
import { readParts } from './packed-parts';
import { colourIn } from './seen-colour';
import { hasSigns } from './symbol-fonts';
import { attribute, elements } from './xml-elements';

/** Of a font, or of the part of a text. */
export const STRUCK = /<strike\b(?!\s+val="(?:0|false)")/;

/** What the library does not read of a cell, and without which its text says something else. */
export interface CellLook {
  isStruck: boolean;
  /** One that has signs for letters. */
  font: string;
  /** Of the letters. */
  colour?: string;
  /** A picture, or a text from a service. The cell itself holds an error, for old programs. */
  isRich: boolean;
}

/** For each sheet, the cells of which there is such a thing to say, by names such as "B7". */
export function readCellLooks(bytes: Buffer): Map<string, CellLook>[] {
  const shared = readParts(bytes, /^xl\/(?:styles|richData\/rdrichvalue)\.xml$/);
  const styles = shared.get('xl/styles.xml') ?? '';
  const within = (table: string, item: string) => elements(elements(styles, table)[0] ?? '', item);
  const fonts = within('fonts', 'font').map(
    (font): CellLook => ({
      isStruck: STRUCK.test(font),
      font: attribute(elements(font, 'name')[0] ?? '', 'val'),
      colour: colourIn(attribute(elements(font, 'color')[0] ?? '', 'rgb').slice(2)),
      isRich: false,
    }),
  );
  const looks = within('cellXfs', 'xf').map((look) => fonts[Number(attribute(look, 'fontId'))]);
  const says = (look: CellLook | undefined) =>
    look !== undefined && (look.isStruck || look.colour !== undefined || look.isRich || hasSigns(look.font));
  if (shared.size < 2 && !looks.some(says)) return [];

  const parts = readParts(bytes, /^xl\/.*\.(?:xml|rels)$/);
  const read = (path: string) => parts.get(path) ?? '';
  const links = elements(read('xl/_rels/workbook.xml.rels'), 'Relationship');
  return elements(read('xl/workbook.xml'), 'sheet').map((sheet) => {
    const link = links.find((xml) => attribute(xml, 'Id') === attribute(sheet, 'r:id')) ?? '';
    const cells = read(posix.resolve('/xl', attribute(link, 'Target')).slice(1)).match(/<c\s[^>]*>/g) ?? [];
    const told = new Map<string, CellLook>();
    for (const cell of cells) {
      const own = looks[Number(attribute(cell, 's'))];
      const look = cell.includes(' vm="') ? { isStruck: false, font: '', ...own, isRich: true } : own;
      if (look && says(look)) told.set(attribute(cell, 'r'), look);
    }
    return told;
  });
}
