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
  /** A date or a time, in a format without a code. */
  isMoment: boolean;
  /** A picture, or a text from a service. The cell itself holds an error, for old programs. */
  isRich: boolean;
}

const PLAIN: CellLook = { isStruck: false, font: '', isMoment: false, isRich: false };

/** Formats for which Excel in Chinese, Japanese and Korean writes no code, as for 2026年3月4日. */
const OWN_MOMENT = /^(?:2[7-9]|3[0-6]|5[0-8])$/;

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
      ...PLAIN,
      isStruck: STRUCK.test(font),
      font: attribute(elements(font, 'name')[0] ?? '', 'val'),
      colour: colourIn(attribute(elements(font, 'color')[0] ?? '', 'rgb').slice(2)),
    }),
  );
  const looks = within('cellXfs', 'xf').map(
    (look): CellLook => ({
      ...(fonts[Number(attribute(look, 'fontId'))] ?? PLAIN),
      isMoment: OWN_MOMENT.test(attribute(look, 'numFmtId')),
    }),
  );
  const says = ({ isStruck, colour, isMoment, isRich, font }: CellLook) =>
    isStruck || colour !== undefined || isMoment || isRich || hasSigns(font);
  if (shared.size < 2 && !looks.some(says)) return told;

  const parts = readParts(bytes, /^xl\/.*\.(?:xml|rels)$/);
  const read = (path: string) => parts.get(path) ?? '';
  const links = elements(read('xl/_rels/workbook.xml.rels'), 'Relationship');
  for (const [index, sheet] of elements(read('xl/workbook.xml'), 'sheet').entries()) {
    const link = links.find((each) => attribute(each, 'Id') === attribute(sheet, 'r:id')) ?? '';
    const xml = read(posix.resolve('/xl', attribute(link, 'Target')).slice(1));
    for (const [start] of xml.matchAll(/<c\s[^>]*>/g)) {
      const own = looks[Number(attribute(start, 's'))] ?? PLAIN;
      const look = start.includes(' vm="') ? { ...own, isRich: true } : own;
      if (!says(look)) continue;
      const { r, c } = utils.decode_cell(attribute(start, 'r'));
      const cell = sheets[index]?.['!data']?.[r]?.[c];
      if (cell) told.set(cell, look);
    }
  }
  return told;
}
