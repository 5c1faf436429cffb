import { type Range, utils, type WorkSheet } from '@e965/xlsx';
import type { CellLook } from './cell-looks';

/** Cells side by side, and equal ones below them, make one area, such as "B2:D9". */
function addCell(areas: Range[], r: number, c: number): void {
  const last = areas.at(-1);
  if (last?.e.r === r && last.s.r === r && last.e.c === c - 1) last.e.c = c;
  else areas.push({ s: { r, c }, e: { r, c } });
}

function joinRows(rows: Range[]): Range[] {
  const lowest = new Map<string, Range>();
  return rows.filter((row) => {
    const columns = `${row.s.c}:${row.e.c}`;
    const above = lowest.get(columns);
    const goesOn = above?.e.r === row.s.r - 1;
    if (goesOn) above.e.r = row.e.r;
    else lowest.set(columns, row);
    return !goesOn;
  });
}

/** Where each colour is. People write "red = sold out", or no word at all. */
export function coloursOf(sheet: WorkSheet, looks?: Map<string, CellLook>): string[] {
  const byColour = new Map<string, Range[]>();
  sheet['!data']?.forEach((cells, r) => {
    cells?.forEach((cell, c) => {
      const fill: string | undefined = cell.s?.fgColor?.rgb;
      const letters = cell.v === undefined || cell.l ? '' : looks?.get(utils.encode_cell({ r, c }))?.colour;
      for (const colour of [fill && `#${fill}`, letters && `letters in #${letters}`]) {
        if (!colour || colour === '#FFFFFF') continue;
        const areas = byColour.get(colour) ?? [];
        byColour.set(colour, areas);
        addCell(areas, r, c);
      }
    });
  });
  return [...byColour].map(
    ([colour, areas]) =>
      `- ${colour}: ${joinRows(areas)
        .map((area) => utils.encode_range(area))
        .join(', ')}`,
  );
}
