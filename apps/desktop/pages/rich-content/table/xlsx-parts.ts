/*
 * Writes the XML files that make up a workbook with one sheet, around a sheet that the caller
 * supplies. `xlsxParts` lists them by path and takes the styles from `stylesXml`, which extends a
 * fixed set with one number format per amount format passed in. Much of it is tied together by
 * position: `XLSX_STYLE` has to follow the order of `cellXfs`, and `FONT` that of the fonts, so an
 * entry added in the middle of one list shifts all later ones.
 */
import { escapeXml } from '@ostral/core/text/escape-markup';

/**
 * Has to be the very first thing in a part: XML allows not even a space before it.
 */
export const XML_DECLARATION = '<?xml version="1.0" encoding="UTF-8" standalone="yes"?>';
export const SPREADSHEET_NAMESPACE = 'http://schemas.openxmlformats.org/spreadsheetml/2006/main';

/**
 * A stem, completed below with "/content-types" or "/relationships".
 */
const PACKAGE_NAMESPACE = 'http://schemas.openxmlformats.org/package/2006';
const RELATIONSHIP_TYPES = 'http://schemas.openxmlformats.org/officeDocument/2006/relationships';
/**
 * A stem as well: the workbook as a download ends in ".sheet", the parts inside it in endings such
 * as ".worksheet+xml".
 */
const SPREADSHEET_TYPE = 'application/vnd.openxmlformats-officedocument.spreadsheetml';

export const XLSX_MEDIA_TYPE = `${SPREADSHEET_TYPE}.sheet`;

/** Positions in `cellXfs` below. */
export const XLSX_STYLE = {
  DEFAULT: 0,
  PERCENT_POS: 1,
  PERCENT_NEG: 2,
  PERCENT_ZERO: 3,
  NUMBER: 4,
  BOLD: 5,
  BOOL_YES: 6,
  BOOL_NO: 7,
  BADGE_SUCCESS: 8,
  BADGE_ERROR: 9,
  BADGE_DEFAULT: 10,
  DAY: 11,
  MOMENT: 12,
  /** The first of the amounts' formats, of which each column has one. */
  AMOUNT: 13,
};

/**
 * Positions in the `fonts` element of `stylesXml`, whose count is written out by hand.
 */
const FONT = { plain: 0, green: 1, red: 2, bold: 3, grey: 4 };
/** 14 is the short date of the computer that opens the workbook, and 22 has the time, too. */
const FORMAT = { general: 0, day: 14, moment: 22, percent: 164, number: 165, amount: 166 };

function font(extra = ''): string {
  return `<font><sz val="11"/><name val="Calibri"/>${extra}</font>`;
}

function cellFormat(formatId: number, fontId: number): string {
  // The flags tell the spreadsheet to apply the ids. Id 0 is the default for format and font
  // alike, so it goes without a flag.
  const flags = (formatId ? ' applyNumberFormat="1"' : '') + (fontId ? ' applyFont="1"' : '');
  return `<xf numFmtId="${formatId}" fontId="${fontId}" fillId="0" borderId="0" xfId="0"${flags}/>`;
}

/**
 * The first two fills are reserved by spreadsheets for "none" and "gray125", which is why both are
 * listed although each cell format uses fill 0.
 */
function stylesXml(amountFormats: string[]): string {
  // Ids below 164 belong to built-in formats, and 164 and 165 are taken by the two fixed ones.
  // Three amount formats thus get the ids 166 to 168, and their cell formats land at the positions
  // 13 to 15, where `XLSX_STYLE.AMOUNT` plus the index finds them.
  const formats = amountFormats.map((code, index) => ({ id: FORMAT.amount + index, code }));
  return `${XML_DECLARATION}
<styleSheet xmlns="${SPREADSHEET_NAMESPACE}">
  <numFmts count="${2 + formats.length}">
    <numFmt numFmtId="${FORMAT.percent}" formatCode="0.0###%"/>
    <numFmt numFmtId="${FORMAT.number}" formatCode="#,##0"/>
    ${formats.map(({ id, code }) => `<numFmt numFmtId="${id}" formatCode="${escapeXml(code)}"/>`).join('')}
  </numFmts>
  <fonts count="5">
    ${font()}
    ${font('<color rgb="FF16A34A"/>')}
    ${font('<color rgb="FFDC2626"/>')}
    ${font('<b/>')}
    ${font('<color rgb="FF737373"/>')}
  </fonts>
  <fills count="2">
    <fill><patternFill patternType="none"/></fill>
    <fill><patternFill patternType="gray125"/></fill>
  </fills>
  <borders count="1">
    <border><left/><right/><top/><bottom/><diagonal/></border>
  </borders>
  <cellStyleXfs count="1">
    <xf numFmtId="0" fontId="0" fillId="0" borderId="0"/>
  </cellStyleXfs>
  <cellXfs count="${XLSX_STYLE.AMOUNT + formats.length}">
    ${cellFormat(FORMAT.general, FONT.plain)}
    ${cellFormat(FORMAT.percent, FONT.green)}
    ${cellFormat(FORMAT.percent, FONT.red)}
    ${cellFormat(FORMAT.percent, FONT.plain)}
    ${cellFormat(FORMAT.number, FONT.plain)}
    ${cellFormat(FORMAT.general, FONT.bold)}
    ${cellFormat(FORMAT.general, FONT.green)}
    ${cellFormat(FORMAT.general, FONT.grey)}
    ${cellFormat(FORMAT.general, FONT.green)}
    ${cellFormat(FORMAT.general, FONT.red)}
    ${cellFormat(FORMAT.general, FONT.grey)}
    ${cellFormat(FORMAT.day, FONT.plain)}
    ${cellFormat(FORMAT.moment, FONT.plain)}
    ${formats.map(({ id }) => cellFormat(id, FONT.plain)).join('')}
  </cellXfs>
</styleSheet>`;
}

/** The files of a workbook with one sheet, by their paths in the archive. */
export function xlsxParts(sheetXml: string, amountFormats: string[]): Record<string, string> {
  // A reader goes from "_rels/.rels" to the workbook, and from there by relationship ids to the
  // sheet and the styles. The `r:id` of the sheet must therefore match an Id in
  // "workbook.xml.rels", and each path must agree with its PartName and Target. Targets are
  // relative to the folder of the part they belong to.
  return {
    '[Content_Types].xml': `${XML_DECLARATION}
<Types xmlns="${PACKAGE_NAMESPACE}/content-types">
  <Default Extension="rels" ContentType="application/vnd.openxmlformats-package.relationships+xml"/>
  <Default Extension="xml" ContentType="application/xml"/>
  <Override PartName="/xl/workbook.xml" ContentType="${SPREADSHEET_TYPE}.sheet.main+xml"/>
  <Override PartName="/xl/worksheets/sheet1.xml" ContentType="${SPREADSHEET_TYPE}.worksheet+xml"/>
  <Override PartName="/xl/styles.xml" ContentType="${SPREADSHEET_TYPE}.styles+xml"/>
</Types>`,
    '_rels/.rels': `${XML_DECLARATION}
<Relationships xmlns="${PACKAGE_NAMESPACE}/relationships">
  <Relationship Id="rId1" Type="${RELATIONSHIP_TYPES}/officeDocument" Target="xl/workbook.xml"/>
</Relationships>`,
    'xl/workbook.xml': `${XML_DECLARATION}
<workbook xmlns="${SPREADSHEET_NAMESPACE}" xmlns:r="${RELATIONSHIP_TYPES}">
  <sheets>
    <sheet name="Sheet1" sheetId="1" r:id="rId1"/>
  </sheets>
</workbook>`,
    'xl/_rels/workbook.xml.rels': `${XML_DECLARATION}
<Relationships xmlns="${PACKAGE_NAMESPACE}/relationships">
  <Relationship Id="rId1" Type="${RELATIONSHIP_TYPES}/worksheet" Target="worksheets/sheet1.xml"/>
  <Relationship Id="rId2" Type="${RELATIONSHIP_TYPES}/styles" Target="styles.xml"/>
</Relationships>`,
    'xl/worksheets/sheet1.xml': sheetXml,
    'xl/styles.xml': stylesXml(amountFormats),
  };
}
