/*
 * Maps each node shape to two functions: `sizeFor` turns the size of the label into the size of
 * the box, and `draw` fills a box of that size with markup. Layout happens between the two calls,
 * so the room that `sizeFor` adds has to match what `draw` takes up. Most corner shapes share
 * `padded` for the size and `polygon` for the drawing.
 */
import { type Box, centerOf, type Outline, type Size } from '../layout/geometry';
import type { NodeShape } from '../parse/graph';
import { type Attributes, element, pointList } from '../svg/element';
import { COLOR } from '../svg/palette';

interface ShapeDrawing {
  outline?: Outline;
  sizeFor(text: Size): Size;
  draw(box: Box, paint: Attributes): string;
}

const SLANT = 14;
const RIM = 7;

/**
 * Leaves 16 at either side of the text and 10 above and below, plus what the shape needs. For a
 * text of 40 by 17, `padded(14)` gives 86 by 37. The minimum of 56 applies to the width alone.
 */
const padded =
  (across = 0, down = 0) =>
  ({ width, height }: Size) => ({ width: Math.max(56, width + 32 + across), height: height + 20 + down });
const square = (side: number) => ({ width: side, height: side });
const rect = (box: Box, paint: Attributes, rx: number) => element('rect', { ...box, rx, ...paint });

/**
 * The radius comes from the width alone, so the box has to be square. `inset` shrinks the radius
 * for a second, inner circle.
 */
function circle(box: Box, paint: Attributes, inset = 0): string {
  const { x, y } = centerOf(box);
  return element('circle', { cx: x, cy: y, r: box.width / 2 - inset, ...paint });
}

/** `corners` gives the points relative to the box's top left corner. */
function polygon(corners: (width: number, height: number) => Array<[number, number]>): ShapeDrawing['draw'] {
  return ({ x, y, width, height }, paint) =>
    element('polygon', {
      points: pointList(corners(width, height).map(([dx, dy]) => ({ x: x + dx, y: y + dy }))),
      ...paint,
    });
}

export const NODE_SHAPES: Record<NodeShape, ShapeDrawing> = {
  rectangle: { sizeFor: padded(), draw: (box, paint) => rect(box, paint, 4) },
  rounded: { sizeFor: padded(), draw: (box, paint) => rect(box, paint, 11) },
  stadium: { sizeFor: padded(8), draw: (box, paint) => rect(box, paint, box.height / 2) },
  subroutine: {
    sizeFor: padded(14),
    // The inner rectangle stands `RIM` in from both sides, and the 14 added above is twice `RIM`,
    // so the text keeps its usual 16.
    draw: (box, paint) =>
      rect(box, paint, 2) + rect({ ...box, x: box.x + RIM, width: box.width - 2 * RIM }, paint, 0),
  },
  diamond: {
    outline: 'diamond',
    // A centred text fits a diamond if its share of the width and its share of the height add up
    // to at most 1. These factors keep the shares below 2/3 and 1/3. A text of 100 by 20 gets 186
    // by 74, which is about 0.54 + 0.27.
    sizeFor: ({ width, height }) => ({ width: width * 1.5 + 36, height: height * 3 + 14 }),
    draw: polygon((w, h) => [
      [w / 2, 0],
      [w, h / 2],
      [w / 2, h],
      [0, h / 2],
    ]),
  },
  circle: {
    outline: 'ellipse',
    // The diagonal of the text is the smallest diameter that holds its corners; 22 more leaves 11
    // all round. A text of 30 by 40 gives 50 + 22 = 72.
    sizeFor: ({ width, height }) => square(Math.hypot(width, height) + 22),
    draw: circle,
  },
  doublecircle: {
    outline: 'ellipse',
    sizeFor: ({ width, height }) => square(Math.hypot(width, height) + 30),
    // The inner ring is 4 smaller in radius. The 8 extra in the size makes up for it, so the text
    // has the same room as in a plain circle.
    draw: (box, paint) => circle(box, paint) + circle(box, paint, 4),
  },
  cylinder: {
    sizeFor: padded(0, 3 * RIM),
    // The first path is the body, with arcs that bulge up at the top and down at the bottom. The
    // second draws the front of the rim, which dips to 2 * `RIM` = 14 below the top. With 20 + 21
    // of added height the text starts 20.5 down, clear of the rim.
    draw({ x, y, width, height }, paint) {
      const arc = (sweep: 0 | 1, dx: number) => `a${width / 2} ${RIM} 0 0 ${sweep} ${dx} 0`;
      const start = `M${x} ${y + RIM}`;
      return (
        element('path', { d: `${start}${arc(1, width)}v${height - 2 * RIM}${arc(1, -width)}z`, ...paint }) +
        element('path', { d: start + arc(0, width), ...paint, fill: 'none' })
      );
    },
  },
  trapezoid: {
    sizeFor: padded(SLANT),
    draw: polygon((w, h) => [
      [SLANT, 0],
      [w - SLANT, 0],
      [w, h],
      [0, h],
    ]),
  },
  'trapezoid-alt': {
    sizeFor: padded(SLANT),
    draw: polygon((w, h) => [
      [0, 0],
      [w, 0],
      [w - SLANT, h],
      [SLANT, h],
    ]),
  },
  parallelogram: {
    sizeFor: padded(2 * SLANT),
    draw: polygon((w, h) => [
      [SLANT, 0],
      [w, 0],
      [w - SLANT, h],
      [0, h],
    ]),
  },
  'parallelogram-alt': {
    sizeFor: padded(2 * SLANT),
    draw: polygon((w, h) => [
      [0, 0],
      [w - SLANT, 0],
      [w, h],
      [SLANT, h],
    ]),
  },
  asymmetric: {
    sizeFor: padded(SLANT),
    draw: polygon((w, h) => [
      [0, 0],
      [w, 0],
      [w, h],
      [0, h],
      [SLANT, h / 2],
    ]),
  },
  hexagon: {
    sizeFor: padded(SLANT),
    draw: polygon((w, h) => [
      [SLANT, 0],
      [w - SLANT, 0],
      [w, h / 2],
      [w - SLANT, h],
      [SLANT, h],
      [0, h / 2],
    ]),
  },
  'state-start': {
    outline: 'ellipse',
    // The marker has a fixed size whatever the label, and its `draw` ignores the node's paint.
    sizeFor: () => square(16),
    draw: (box) => circle(box, { fill: COLOR.text }),
  },
  'state-end': {
    outline: 'ellipse',
    sizeFor: () => square(18),
    // In a box of 18 this gives a ring of radius 9 around a dot of radius 5.
    draw: (box) => circle(box, { fill: 'none', stroke: COLOR.text }) + circle(box, { fill: COLOR.text }, 4),
  },
};
