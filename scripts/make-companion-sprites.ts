/** Draws the companion's looks as looping GIFs. Run it after changing anything in `companion-sprites/`. */
import { mkdirSync } from 'node:fs';
import { join } from 'node:path';
import sharp from 'sharp';
import { LOOKS } from './companion-sprites/looks.ts';
import { PixelCanvas } from './companion-sprites/pixel-canvas.ts';
import { ANIMATIONS } from './companion-sprites/poses.ts';

const OUTPUT = join(import.meta.dirname, '../apps/desktop/pages/heartbeat/companion/pictures');
const OUTLINE = '352b38';
const ALERT = 'ffc531';

/** An exclamation mark, over the animal's back, or behind it where the canvas is too low. */
function drawAlert(canvas: PixelCanvas): void {
  const top = canvas.height - 3;
  const x = canvas.height < 20 ? -12 : -5;
  canvas.box([x, top - 3], 2, 4, ALERT);
  canvas.box([x, top - 5], 2, 1, ALERT);
}

mkdirSync(OUTPUT, { recursive: true });
for (const [id, { draw, sizes }] of Object.entries(LOOKS)) {
  for (const [index, { name, delayMs, poses }] of ANIMATIONS.entries()) {
    const [width, height] = sizes[index] ?? sizes[0];
    const frames = poses.map((pose) => {
      const canvas = new PixelCanvas(width, height);
      draw(canvas, pose);
      if (pose.alert) drawAlert(canvas);
      canvas.outline(OUTLINE);
      return canvas.toRgba();
    });
    await sharp(Buffer.concat(frames), {
      raw: { width, height: height * frames.length, channels: 4, pageHeight: height },
    })
      .gif({ loop: 0, delay: frames.map(() => delayMs), dither: 0, keepDuplicateFrames: true })
      .toFile(join(OUTPUT, `${id}-${name}.gif`));
  }
}
