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

/** The first record is the header; a shorter row is filled up to its length. */
export function parseCsvRows(text: string, delimiter: string, rowLimit: number) {
  const [header = [], ...records] = tokenizeDelimited(text, delimiter, rowLimit + 2);
  const rows = records.slice(0, rowLimit).map((cells) => [...cells, ...header.slice(cells.length).fill('')]);
  return { header, rows, truncated: records.length > rowLimit };
}

const DELIMITERS = [',', ';', '\t', '|'];
const PROBED_ROWS = 20;

/** The character that divides the first rows most evenly, and of equals the usual one. */
export function detectDelimiter(text: string, usual: string): string {
  const scored = [usual, ...DELIMITERS].map((delimiter) => {
    const [header = [], ...rows] = tokenizeDelimited(text, delimiter, PROBED_ROWS);
    const even = rows.filter((row) => row.length === header.length).length;
    return { delimiter, score: header.length > 1 ? even / Math.max(rows.length, 1) + 1 : 0 };
  });
  return scored.reduce((best, next) => (next.score > best.score ? next : best)).delimiter;
}
