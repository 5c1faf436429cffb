function tokenizeDelimited(text: string, delimiter: string, recordLimit: number): string[][] {
  const records: string[][] = [];
  let record: string[] = [];
  let field = '';
  let quoted = false;

  function endField(): void {
    record.push(field);
    field = '';
  }

  function endRecord(): void {
    endField();
    // This also drops the empty line between a carriage return and its line feed.
    if (record.length > 1 || record[0] !== '') records.push(record);
    record = [];
  }

  for (let index = 0; index < text.length && records.length < recordLimit; index++) {
    const character = text.charAt(index);
    if (quoted) {
      if (character !== '"') field += character;
      else if (text.charAt(index + 1) === '"') field += text.charAt(++index);
      else quoted = false;
    }
    // Further into a field a quote is only a character, as in: 5" nail.
    else if (character === '"' && field === '') quoted = true;
    else if (character === delimiter) endField();
    else if (character === '\n' || character === '\r') endRecord();
    else field += character;
  }
  endRecord();
  return records;
}

/** By this first line, Excel knows what divides the others. */
const NAMED_DELIMITER = /^sep=(.)\r?\n/i;

/** The first record is the header; a shorter row is filled up to its length. */
export function parseCsvRows(text: string, delimiter: string, rowLimit: number) {
  const table = text.replace(NAMED_DELIMITER, '');
  const [header = [], ...records] = tokenizeDelimited(table, delimiter, rowLimit + 2);
  const rows = records.slice(0, rowLimit).map((cells) => [...cells, ...header.slice(cells.length).fill('')]);
  return { header, rows, truncated: records.length > rowLimit };
}

/** The comma comes last, as it also stands in figures and in texts. */
const DELIMITERS = ['\t', ';', '|', ','];
const PROBED_ROWS = 20;

/** The character that divides most of the first rows, and the most of them into equally many cells. */
export function detectDelimiter(text: string): string {
  const named = NAMED_DELIMITER.exec(text)?.[1];
  if (named) return named;
  const scored = DELIMITERS.map((delimiter) => {
    const rows = tokenizeDelimited(text, delimiter, PROBED_ROWS);
    const sizes = rows.map(({ length }) => length).filter((length) => length > 1);
    const even = sizes.map((size) => sizes.filter((other) => other === size).length);
    return { delimiter, share: sizes.length > rows.length / 2 ? Math.max(...even) / rows.length : 0 };
  });
  const best = scored.reduce((one, other) => (other.share > one.share ? other : one));
  return best.share > 0 ? best.delimiter : ',';
}
