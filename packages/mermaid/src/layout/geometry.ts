/**
 * Gives the layout code its plain shapes and the arithmetic on them: centres, shifts, bounding
 * boxes and the shaping of edge paths. The functions return new values and leave their arguments
 * alone. Clipping tests points against an outline and then searches for the border, while corner
 * rounding works on the finished list of points.
 */
export interface Point {
  x: number;
  y: number;
}

export interface Size {
  width: number;
  height: number;
}

/** `x` and `y` are the top left corner. */
export interface Box extends Point, Size {}

export type Outline = 'box' | 'ellipse' | 'diamond';

export function centerOf({ x, y, width, height }: Box): Point {
  return { x: x + width / 2, y: y + height / 2 };
}

export function boxAround({ x, y }: Point, { width, height }: Size): Box {
  return { x: x - width / 2, y: y - height / 2, width, height };
}

export function moved<Shape extends Point>(shape: Shape, by: Point): Shape {
  return { ...shape, x: shape.x + by.x, y: shape.y + by.y };
}

export function between(from: Point, to: Point, share: number): Point {
  return { x: from.x + (to.x - from.x) * share, y: from.y + (to.y - from.y) * share };
}

export function boundsOf(shapes: Iterable<Point & Partial<Size>>): Box {
  // The inverted start values let the first shape set all four sides. With no shapes, left stays
  // above right, and the result is an empty box at the origin.
  let [left, top, right, bottom] = [Infinity, Infinity, -Infinity, -Infinity];
  for (const { x, y, width = 0, height = 0 } of shapes) {
    left = Math.min(left, x);
    top = Math.min(top, y);
    right = Math.max(right, x + width);
    bottom = Math.max(bottom, y + height);
  }
  return left > right
    ? { x: 0, y: 0, width: 0, height: 0 }
    : { x: left, y: top, width: right - left, height: bottom - top };
}

function contains(box: Box, outline: Outline, point: Point): boolean {
  const center = centerOf(box);
  // Distances are scaled so that the border lies at 1. In a box 40 wide, a point 10 right of the
  // centre gives 0.5. A diamond limits the sum of both shares, a box the larger one.
  const across = Math.abs(point.x - center.x) / (box.width / 2);
  const down = Math.abs(point.y - center.y) / (box.height / 2);
  if (outline === 'ellipse') return Math.hypot(across, down) <= 1;
  return (outline === 'diamond' ? across + down : Math.max(across, down)) <= 1;
}

/** Cuts a path that starts inside a shape at the point where it leaves the outline. */
export function clipStart(points: Point[], box: Box, outline: Outline): Point[] {
  // If the first point is already outside, or none is, one of the two neighbours is undefined and
  // the path comes back unchanged.
  const exit = points.findIndex((point) => !contains(box, outline, point));
  let inside = points[exit - 1];
  let outside = points[exit];
  if (!inside || !outside) return points;
  // Twelve halvings narrow the gap to 1/4096 of the segment. The path then starts at the outer end
  // of that gap.
  for (let step = 0; step < 12; step++) {
    const middle = between(inside, outside, 0.5);
    if (contains(box, outline, middle)) inside = middle;
    else outside = middle;
  }
  return [outside, ...points.slice(exit)];
}

const CORNER_RADIUS = 22;

/** Replaces each bend with a short curve, leaving both ends where they are. */
export function roundCorners(points: Point[]): Point[] {
  return points.flatMap((corner, index) => {
    const [before, after] = [points[index - 1], points[index + 1]];
    if (!before || !after) return [corner];
    // The cap of one half keeps curves at neighbouring corners from overlapping: a segment 30 long
    // gives up 15 at each end, not 22.
    const toward = (end: Point) =>
      between(corner, end, Math.min(0.5, CORNER_RADIUS / Math.hypot(end.x - corner.x, end.y - corner.y)));
    const [entry, exit] = [toward(before), toward(after)];
    return [0, 0.25, 0.5, 0.75, 1].map((t) =>
      between(between(entry, corner, t), between(corner, exit, t), t),
    );
  });
}
