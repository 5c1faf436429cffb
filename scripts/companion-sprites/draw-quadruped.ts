/*
 * Paints one frame of a four-legged animal out of one set of measurements. `drawQuadruped` finds
 * the body's centre from the hop, the legs and the body's radius, derives the tail's root and the
 * face from it, and hands these to the helpers. They paint straight onto the shared canvas, where
 * a later dot replaces an earlier one, so the order of the calls decides what lies in front.
 */
import type { PixelCanvas, Point } from './pixel-canvas.ts';
import type { Pose } from './poses.ts';

export interface Quadruped {
  coat: string;
  /** The far legs, stripes and a mask. */
  shade: string;
  /** The belly and the muzzle. */
  pale: string;
  eye?: string;
  /** Radii. */
  body: Point;
  head: Point;
  legs: number;
  /** How far the head's centre stands above the body's. */
  neck: number;
  snout: number;
  ears: { height: number; kind: 'pointed' | 'hanging' | 'long' };
  tail: { reach: Point; thickness: number; tip?: string; ringed?: boolean };
  markings?: 'stripes' | 'patches' | 'spots' | 'mask';
  antlers?: string;
}

const INK = '231c24';
const PINK = 'f29ba6';

/**
 * The offset counts from the body's centre, and the first match wins, so no marking reaches the
 * belly: with `body` at [7, 3], rows -3 and -2 are pale from column -5 forward. A mask falls
 * through to the coat here, because `drawHead` paints it.
 */
function coatAt({ coat, shade, pale, body, markings }: Quadruped, [x, y]: Point): string {
  if (y <= 1 - body[1] && x > 1 - body[0]) return pale;
  if (markings === 'stripes' && y > 0 && x % 3 === 0) return shade;
  if (markings === 'patches' && Math.hypot(x + 2, y - 2) < 2.9) return shade;
  if (markings === 'spots' && y > 0 && y % 2 === 1 && (x + y) % 4 === 0) return pale;
  return coat;
}

function drawTail(canvas: PixelCanvas, { tail, coat, shade }: Quadruped, [x, y]: Point, pose: Pose): void {
  const [back, up] = tail.reach;
  const steps = 2 * (back + up);
  for (let step = 0; step <= steps; step++) {
    const along = step / steps;
    // A tail that is higher than it is long sways sideways, most at its tip; the others bob up and
    // down. The sine runs back early and the square climbs late: with a reach of [4, 8], halfway
    // along is 2.8 back but only 2 up.
    const across = x - back * Math.sin((along * Math.PI) / 2) + (up > back ? pose.wag * along ** 2 * 1.5 : 0);
    const rise = up * (pose.running ? 0.5 : 1) * along ** 2 + (up > back ? 0 : pose.wag * along);
    const isRing = tail.ringed && Math.round(across) % 2 === 0;
    const colour = along > 0.7 && tail.tip ? tail.tip : isRing ? shade : coat;
    const thickness = Math.min(tail.thickness, 2 + Math.floor(along * 6));
    canvas.box([across, y + rise - Math.floor(thickness / 2)], 2, thickness, colour);
  }
}

function drawEars(canvas: PixelCanvas, { ears, head, coat, shade }: Quadruped, [x, y]: Point): void {
  const top = y + head[1];
  if (ears.kind === 'hanging') {
    canvas.oval([x - head[0] + 1, y], [1, ears.height], shade);
    return;
  }
  if (ears.kind === 'long') {
    canvas.line([x, top], [x, top + ears.height], shade, 2);
    canvas.line([x - 2, top], [x - 4, top + ears.height - 1], coat, 2);
    canvas.line([x - 2, top + 1], [x - 3, top + ears.height - 1], PINK);
    return;
  }
  // The rows narrow towards the tip: a height of 2 gives widths of 3, 3, 2 and 1. Row -1 lies
  // beside the head's top and fills the gap at its rounded corner.
  for (const side of [-1, 1]) {
    const edge = x + side * head[0];
    for (let row = -1; row <= ears.height; row++)
      canvas.line([edge, top + row], [edge - side * Math.min(2, ears.height - row), top + row], coat);
    canvas.dot([edge - side, top], PINK);
  }
}

function drawAntlers(canvas: PixelCanvas, [x, y]: Point, colour: string): void {
  for (const side of [-1, 1]) {
    canvas.line([x + side, y], [x + side * 5, y + 6], colour);
    canvas.line([x + side * 5, y + 6], [x + side * 5, y + 10], colour);
    canvas.line([x + side * 3, y + 4], [x + side * 2, y + 8], colour);
    canvas.line([x + side * 5, y + 6], [x + side * 8, y + 8], colour);
  }
}

function drawHead(canvas: PixelCanvas, animal: Quadruped, [x, y]: Point, { blink }: Pose): void {
  const { head, snout, coat, shade, pale, eye = INK } = animal;
  canvas.oval([x, y], head, ([across, up]) => {
    if (animal.markings === 'mask' && (up === 0 || up === 1)) return shade;
    return up < -1 && across > -2 ? pale : coat;
  });
  drawEars(canvas, animal, [x, y]);
  if (animal.antlers) drawAntlers(canvas, [x, y + head[1] + 1], animal.antlers);
  const drawEye = (across: number) =>
    canvas.box([across, y], blink ? 2 : 1, blink || head[1] < 3 ? 1 : 2, eye);
  // Without a snout the face is seen from the front.
  if (snout === 0) {
    drawEye(x - 2);
    drawEye(x + 2);
    canvas.dot([x, y - 1], PINK);
    return;
  }
  canvas.box([x + head[0], y - 1], snout + 1, 2, coat);
  canvas.box([x + head[0] - 1, y - 2], snout + 1, 1, pale);
  // The nose takes the last column of the upper snout, one beyond the end of the pale jaw.
  canvas.dot([x + head[0] + snout, y], INK);
  drawEye(x + 1);
}

/** Seen from the side, facing right. */
export function drawQuadruped(canvas: PixelCanvas, animal: Quadruped, pose: Pose): void {
  const { body, head, legs, coat, shade, tail } = animal;
  // Moves the body so that tail and head balance about the middle: a tail reaching 10 back against
  // a head of 3 and a snout of 3 gives 2.
  const x = Math.round((tail.reach[0] - head[0] - animal.snout) / 2);
  const y = pose.hop + legs + body[1] - 1;
  // The lower bound keeps the steps of very short legs visible.
  const swing = pose.stride * Math.max(1.5, legs / 2);
  const drawLeg = (hip: number, step: number, colour: string) =>
    canvas.line([x + hip, y - 1], [x + hip + step, pose.hop], colour, 2);

  // The far legs come first and swing half as wide as the near ones, and the tail goes between the
  // two pairs. The body then covers the tops of them all.
  drawLeg(3 - body[0], -swing / 2 + 1, shade);
  drawLeg(body[0] - 5, swing / 2, shade);
  drawTail(canvas, animal, [x - body[0], y + 1], pose);
  drawLeg(1 - body[0], -swing, coat);
  drawLeg(body[0] - 2, swing, coat);
  canvas.oval([x, y], body, (offset) => coatAt(animal, offset));
  const face: Point = [x + body[0] - 1, y + animal.neck - pose.nod - (pose.running ? 1 : 0)];
  // A head close to the body needs no neck: with a head radius of 3, a `neck` of 11 gets one and a
  // `neck` of 5 does not.
  if (animal.neck > head[1] + 2) canvas.line([x + body[0] - 4, y], [face[0] - 2, face[1] - 2], coat, 4);
  drawHead(canvas, animal, face, pose);
}
