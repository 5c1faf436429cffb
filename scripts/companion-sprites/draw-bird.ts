/*
 * Paints one frame of a bird from a handful of measurements. The parts hang on the body's centre,
 * which the hop, the legs and the body's own radius lift off the ground. They go down from back to
 * front, since a later dot replaces an earlier one: legs, tail, body, wing, neck and head.
 */
import type { PixelCanvas, Point } from './pixel-canvas.ts';
import type { Pose } from './poses.ts';

export interface Bird {
  plumage: string;
  wing: string;
  tail: string;
  /** The head, where it differs from the plumage. */
  hood?: string;
  comb?: string;
  horn: string;
  /** Radii. */
  body: Point;
  head: number;
  legs: number;
  neck: number;
  beak: number;
  /** How far the tail's tip stands above the body's centre. */
  tailRise: number;
}

/** Seen from the side, facing right. */
export function drawBird(canvas: PixelCanvas, bird: Bird, pose: Pose): void {
  const { body, head, legs, plumage, horn } = bird;
  const x = -1;
  const y = pose.hop + legs + body[1];
  for (const side of [-1, 1]) {
    // The feet spread and close together. With `legs` at 11 and `stride` at -0.8 the offset is 2 -
    // 5.28 = -3.28, so long legs cross.
    const foot = x + side * (2 + pose.stride * legs * 0.6);
    canvas.line([x + side, y - body[1]], [foot, pose.hop], horn);
    canvas.box([foot, pose.hop], 2, 1, horn);
  }
  canvas.line([x - body[0], y - 1], [x - body[0] - 2, y + bird.tailRise + pose.wag], bird.tail, 3);
  canvas.oval([x, y], body, plumage);
  const flap = pose.running || pose.hop > 0 ? Math.round(pose.wag) + 1 : 0;
  canvas.oval([x - 1, y + flap], [body[0] - 3, body[1] - 2], bird.wing);

  // A nod of 2 moves the head 2 pixels forward as well as 2 down.
  const [headX, headY] = [x + body[0] - 1 + pose.nod + (pose.running ? 1 : 0), y + bird.neck - pose.nod];
  canvas.line([x + body[0] - 2, y], [headX - 1, headY - 1], plumage, head);
  canvas.oval([headX, headY], [head, head], bird.hood ?? plumage);
  // The comb's lowest row replaces the head's top row, so a head of 2 only gets its crown
  // recoloured.
  if (bird.comb) canvas.box([headX - 1, headY + head], 3, head - 1, bird.comb);
  canvas.box([headX + head + 1, headY - 1], bird.beak, 1, horn);
  canvas.box([headX + head, headY], bird.beak - 1, 1, horn);
  canvas.box([headX + 1, headY], 1, pose.blink ? 1 : 2, '231c24');
}
