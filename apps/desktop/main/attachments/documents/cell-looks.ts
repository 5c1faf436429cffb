import { posix } from 'node:path';
import { type CellObject, utils, type WorkSheet } from '@e965/xlsx';
import { hasSigns } from '@ostral/core/text/symbol-fonts';
import { readParts } from './packed-parts';
import { colourIn } from './seen-colour';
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

/** By the cells themselves. To name each of some millions takes seconds. */
export type CellLooks = Map<CellObject, CellLook>;

/** Of the cells of which there is such a thing to say. `sheets` are in the order of the workbook. */
export function readCellLooks(bytes: Buffer, sheets: (WorkSheet | undefined)[]): CellLooks {
  const told: CellLooks = new Map();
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
  if (shared.size < 2 && !looks.some(says)) return told;

  const parts = readParts(bytes, /^xl\/.*\.(?:xml|rels)$/);
  const read = (path: string) => parts.get(path) ?? '';
  const links = elements(read('xl/_rels/workbook.xml.rels'), 'Relationship');
  for (const [index, sheet] of elements(read('xl/workbook.xml'), 'sheet').entries()) {
    const link = links.find((each) => attribute(each, 'Id') === attribute(sheet, 'r:id')) ?? '';
    const xml = read(posix.resolve('/xl', attribute(link, 'Target')).slice(1));
    for (const [start] of xml.matchAll(/<c\s[^>]*>/g)) {
      const own = looks[Number(attribute(start, 's'))];
      const look = start.includes(' vm="') ? { isStruck: false, font: '', ...own, isRich: true } : own;
      if (!look || !says(look)) continue;
      const { r, c } = utils.decode_cell(attribute(start, 'r'));
      const cell = sheets[index]?.['!data']?.[r]?.[c];
      if (cell) told.set(cell, look);
    }
  }
  return told;
}
