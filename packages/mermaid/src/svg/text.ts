/*
 * Estimates the size of text from its characters and draws it as SVG. Neither `measureText` nor
 * `drawText` wraps, so a caller that wants wrapping must give both the same result of `wrapText`,
 * or the space reserved will not fit. The edge label functions do this themselves.
 */
import { boxAround, type Point, type Size } from '../layout/geometry';
import { element, escapeXml } from './element';
import { COLOR } from './palette';

export interface Font {
  size: number;
  weight: number;
  color: string;
  monospaced?: boolean;
}

export const FONT = {
  node: { size: 13, weight: 500, color: COLOR.text },
  title: { size: 13, weight: 600, color: COLOR.text },
  group: { size: 11, weight: 600, color: COLOR.muted },
  edgeLabel: { size: 12, weight: 400, color: COLOR.muted },
  member: { size: 11, weight: 400, color: COLOR.text, monospaced: true },
} satisfies Record<string, Font>;

const MONOSPACE_STACK = "'JetBrains Mono', 'SF Mono', 'Fira Code', ui-monospace, monospace";
const LINE_HEIGHT = 1.4;
const WRAP_WIDTH = 220;

/** In ems, and a little generous: with no document to ask, too wide is better than clipped. */
function characterWidth(character: string, font: Font): number {
  // Compares code units, so arrows, CJK characters and the surrogate pairs of emoji all count as
  // wide.
  if (character >= '\u2190') return 1.15;
  if (font.monospaced) return 0.61;
  if (" .,:;!|'ijlI".includes(character)) return 0.31;
  if ('frt()[]/-'.includes(character)) return 0.42;
  if ('mwMW@%'.includes(character)) return 0.95;
  // Digits and other characters without case equal their lower case and take the narrower width.
  return character === character.toLowerCase() ? 0.62 : 0.73;
}

function lineWidth(line: string, font: Font): number {
  let ems = 0;
  // Iterates by code point, so an emoji made of a surrogate pair is counted once. "Will" at size
  // 13 comes to 0.95 + 3 × 0.31 = 1.88 ems, or 24.44.
  for (const character of line) ems += characterWidth(character, font);
  return ems * font.size;
}

export function measureText(text: string, font: Font): Size {
  const lines = text.split('\n');
  return {
    width: Math.max(...lines.map((line) => lineWidth(line, font))),
    height: lines.length * font.size * LINE_HEIGHT,
  };
}

/** Breaks long lines between words. */
export function wrapText(text: string, font: Font, width = WRAP_WIDTH): string {
  const wrapLine = (line: string) =>
    line.split(' ').reduce((done, word) => {
      // With no break so far, `lastIndexOf` gives -1 and the slice starts at 0, which takes in the
      // whole text.
      const last = done.slice(done.lastIndexOf('\n') + 1);
      // A line that fits exactly is kept. A single word wider than the limit is never split, so
      // the result can still exceed it.
      return done + (lineWidth(`${last} ${word}`, font) > width ? '\n' : ' ') + word;
    });
  return text.split('\n').map(wrapLine).join('\n');
}

/** The lines are centred on `at.y`. */
export function drawText(text: string, at: Point, font: Font, anchor: 'start' | 'middle' = 'middle'): string {
  if (!text) return '';
  const lines = text.split('\n');
  const step = font.size * LINE_HEIGHT;
  // Three lines at size 13 are 18.2 apart, so the first lies 18.2 above `at.y` and the second on
  // it.
  const firstY = at.y - ((lines.length - 1) * step) / 2;
  const attributes = {
    'text-anchor': anchor,
    'dominant-baseline': 'central',
    'font-size': font.size,
    'font-weight': font.weight,
    'font-family': font.monospaced ? MONOSPACE_STACK : undefined,
    fill: font.color,
  };
  return lines
    .map((line, index) =>
      element('text', { x: at.x, y: firstY + index * step, ...attributes }, escapeXml(line)),
    )
    .join('');
}

export function measureEdgeLabel(label: string | undefined): Size | undefined {
  if (!label) return undefined;
  const { width, height } = measureText(wrapText(label, FONT.edgeLabel), FONT.edgeLabel);
  // Leaves 4 units free at each side of the text and 1 above and below.
  return { width: width + 8, height: height + 2 };
}

/** On a patch of background, since the edge runs beneath it. */
export function drawEdgeLabel(label: string | undefined, at: Point): string {
  // Measured as for layout, so the patch has the size that `measureEdgeLabel` reports.
  const size = measureEdgeLabel(label);
  if (!label || !size) return '';
  return (
    element('rect', { ...boxAround(at, size), rx: 4, fill: COLOR.background }) +
    drawText(wrapText(label, FONT.edgeLabel), at, FONT.edgeLabel)
  );
}
