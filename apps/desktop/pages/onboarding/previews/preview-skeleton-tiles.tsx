/*
 * Holds still miniature pages as ready-made elements, built once when the module loads and looked
 * up by letter. FileSortPreview places one inside each of its cards, so the sizes suit that card:
 * in the checklist the widest line is 44 * 0.9 = 39.6 px, which with the 5 px box and 3 px gap
 * fits the 50 px between the card's paddings.
 */
import { BarChart, Line } from './skeleton-shapes';

/**
 * Cells 0 to 8 fill three columns, so those below 3 form the darker heading row.
 */
const SHEET_CELLS = Array.from({ length: 9 }, (_, cell) => cell);
/**
 * Shared by both boxes of the form, so they keep the same look.
 */
const FIELD = 'h-2 rounded-[2px] border border-foreground/15';

/** Seven small pages: text, a sheet, a picture, a checklist, a chart, a form and an outline. */
export const PreviewSkeletonTiles = {
  a: (
    <div className="grid gap-1.5">
      <Line width="100%" strong />
      <Line width="80%" className="h-[3px]" />
      <Line width="100%" strong />
      <Line width="60%" className="h-[3px]" />
      <Line width="83%" strong />
    </div>
  ),
  b: (
    <div className="grid grid-cols-3 gap-[3px]">
      {SHEET_CELLS.map((cell) => (
        <div key={cell} className={cell < 3 ? 'h-[5px] bg-foreground/25' : 'h-[5px] bg-foreground/10'} />
      ))}
    </div>
  ),
  c: (
    <div className="h-[50px] rounded-[3px] bg-foreground/8 p-[7px]">
      <div className="size-2 rounded-full bg-foreground/20" />
    </div>
  ),
  d: (
    <div className="grid gap-1.5">
      {[0.85, 0.65, 0.9, 0.7].map((share) => (
        <div key={share} className="flex items-center gap-[3px]">
          <div className="size-[5px] shrink-0 rounded-[1px] border border-foreground/25" />
          <Line width={44 * share} />
        </div>
      ))}
    </div>
  ),
  e: <BarChart className="h-full" heights={[0.65, 1, 0.45, 0.8, 0.55].map((share) => 0.55 * share)} />,
  f: (
    <div className="grid gap-1">
      <Line width="40%" strong />
      <div className={FIELD} />
      <Line width="33%" strong className="mt-1" />
      <div className={FIELD} />
    </div>
  ),
  g: (
    <div className="grid gap-1.5">
      <Line width="75%" strong />
      <Line width="80%" className="ml-2" />
      <Line width="60%" className="ml-2" />
      <Line width="67%" strong />
      <Line width="50%" className="ml-2" />
    </div>
  ),
};
