/**
 * In a workbook. The library knows no colours of the old palette or of an OpenDocument, and counts gradients twice, which
 * gives cells the colours of others.
 */
export const MISREAD_COLOURS =
  /<gradientFill\b|<fgColor\s+indexed="(?!64")|\sfo:background-color="#(?!ffffff)/;

/** What a document, a slide or a sheet can hold that its markdown does not, and how one of its parts shows it. */
const LEFT_OUT: Record<string, RegExp> = {
  equations: /<a14:m\b/,
  'embedded documents': /<w:altChunk\b/,
  // Of a script's workbook, the element has no prefix.
  pictures: /<(?:(?:\w+:)?pic|v:imagedata|draw:image|draw:object)\b/,
  'the looks of charts and diagrams': /<(?:c:chart|cx:chart|dgm:relIds)\b/,
  colours: MISREAD_COLOURS,
  // In a workbook, which can colour all marks below 4. A design for tables has its colours in the same place.
  'colours that follow from the value of a cell': /<dxfs\b(?!.*<tableStyle\s).*<bgColor\b/s,
  // Of an OpenDocument.
  'struck-out text': /\sstyle:text-line-through-style="(?!none)/,
  // On a sheet, where their words are among the text boxes.
  'which boxes are ticked': /\sObjectType="(?:Checkbox|Radio)"|<form:(?:checkbox|radio)\b/,
  'the choices of drop-down lists': /<w:(?:dropDownList|comboBox|ddList)\b/,
  'which comments are resolved': /\s(?:w15:)?done="1"/,
};

/** An agent that takes the text for all there is answers that a thesis has no equations. */
export function describeLeftOut(parts: string[]): string[] {
  const names = Object.keys(LEFT_OUT).filter((name) => parts.some((part) => LEFT_OUT[name]?.test(part)));
  return names.length > 0
    ? [`Left out here: ${names.join(', ')}. Where they matter, read the file itself.`]
    : [];
}

/** The old binary formats do not yield more, nor do they show what else there is. */
export const TEXT_ONLY_NOTE =
  'Only the text is here. The numbers of clauses and lists, ticks, struck-out words, raised digits, tracked deletions, the authors of comments, equations, pictures and the like are left out. Where they could matter, read the file itself.';

/** Of an .xls or .xlsb, whose looks are not read. */
export const BINARY_NOTE =
  'Struck-out text, text boxes, tick boxes, pictures and some colours are left out. Where they could matter, read the file itself.';
