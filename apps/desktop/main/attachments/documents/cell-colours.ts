import { type Range, utils, type WorkSheet } from '@e965/xlsx';
import type { CellLooks } from './cell-looks';

interface Area extends Range {
  /** From one row to the next: 2 in a striped table. */
  step?: number;
}

/** Cells side by side make one area, such as "B2:D2". */
function addCell(areas: Area[], r: number, c: number): void {
  const last = areas.at(-1);
  if (last?.e.r === r && last.e.c === c - 1) last.e.c = c;
  else areas.push({ s: { r, c }, e: { r, c } });
}

/** So do equal ones in the rows below, or in every second. A sheet can have thousands of stripes. */
function joinRows(rows: Area[]): Area[] {
  const lowest = new Map<string, Area>();
  return rows.filter((row) => {
    const columns = `${row.s.c}:${row.e.c}`;
    const above = lowest.get(columns);
    const step = row.s.r - (above?.e.r ?? Number.NEGATIVE_INFINITY);
    const goesOn = above && step <= 2 && (above.step ?? step) === step;
    if (goesOn) Object.assign(above, { step, e: row.e });
    else lowest.set(columns, row);
    return !goesOn;
  });
}

const nameOf = (area: Area) => utils.encode_range(area) + (area.step === 2 ? ' (every second row)' : '');

/** Where each colour is. People write "red = sold out", or no word at all. */
export function coloursOf(sheet: WorkSheet, looks: CellLooks): string[] {
  const byColour = new Map<string, Area[]>();
  sheet['!data']?.forEach((cells, r) => {
    cells?.forEach((cell, c) => {
      const fill: string | undefined = cell.s?.fgColor?.rgb;
      const letters = cell.v === undefined || cell.l ? '' : looks.get(cell)?.colour;
      for (const colour of [fill && `#${fill}`, letters && `letters in ${letters}`]) {
        if (!colour || colour === '#FFFFFF') continue;
        const areas = byColour.get(colour) ?? [];
        byColour.set(colour, areas);
        addCell(areas, r, c);
      }
    });
  });
  return [...byColour].map(([colour, areas]) => `- ${colour}: ${joinRows(areas).map(nameOf).join(', ')}`);
}
