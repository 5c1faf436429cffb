// Draws the pictures that carry exported workflows, and the background of the scenic theme.
import { mkdirSync } from 'node:fs';
import { join } from 'node:path';
import sharp from 'sharp';

const resources = join(import.meta.dirname, '..', 'resources');

/**
 * The keys become the names of the PNG files.
 */
const TOKENS = {
  ember: { light: '#f6b26b', dark: '#b3401f', points: 5 },
  moss: { light: '#b5cc8e', dark: '#3d5c3a', points: 6 },
  tide: { light: '#8fd0e0', dark: '#1f5586', points: 7 },
  dusk: { light: '#cdb4f0', dark: '#563a94', points: 8 },
};

/**
 * Returns a pipeline that renders only once it is written out. `content` goes into the markup as
 * it stands, so it has to be valid SVG.
 */
function picture(width: number, height: number, content: string) {
  return sharp(
    Buffer.from(
      `<svg xmlns="http://www.w3.org/2000/svg" width="${width}" height="${height}">${content}</svg>`,
    ),
  );
}

/** A coin with a rosette, whose number of petals tells the four apart without their colour. */
function coin({ light, dark, points }: (typeof TOKENS)['ember']): string {
  // The petals are spread evenly: 5 of them stand at 0, 72, 144, 216 and 288 degrees. Each runs
  // from 156 above the centre to 12 below it, so they overlap in the middle, under the disc of
  // radius 20.
  const petals = Array.from(
    { length: points },
    (_, index) => `<ellipse cy="-72" rx="44" ry="84" transform="rotate(${(360 * index) / points})"/>`,
  );
  // Moves the origin to the middle of the 512 square, which the petals' rotation relies on. A dash
  // and its gap take 11.94, which goes into the circumference of 2π × 228 almost exactly 120
  // times, so the ring closes without a visible seam.
  return `<g transform="translate(256 256)">
    <circle r="244" fill="${dark}"/>
    <circle r="228" fill="none" stroke="${light}" stroke-width="12" stroke-dasharray="3 8.94"/>
    <circle r="198" fill="none" stroke="${light}" stroke-width="3"/>
    <g fill="${light}" fill-opacity=".3" stroke="${light}" stroke-width="3">${petals.join('')}</g>
    <circle r="20" fill="${light}"/>
  </g>`;
}

/**
 * Painted from back to front: sky, blurred clouds, then three hills. The filter's area is widened
 * by half on every side, or the wide blur would be cut off at a straight edge.
 */
const HAZE = `<filter id="soft" x="-50%" y="-50%" width="200%" height="200%"><feGaussianBlur stdDeviation="70"/></filter>
  <rect width="1600" height="1000" fill="#1b1d33"/>
  <g filter="url(#soft)">
    <ellipse cx="1250" cy="330" rx="460" ry="250" fill="#7a4a72"/>
    <ellipse cx="1330" cy="420" rx="220" ry="110" fill="#c27f6b"/>
    <ellipse cx="260" cy="240" rx="480" ry="260" fill="#33457d"/>
  </g>
  <path d="M0 640Q260 480 560 610T1100 590T1600 560V1000H0Z" fill="#262a4d" opacity=".75"/>
  <path d="M0 760Q340 640 700 750T1600 700V1000H0Z" fill="#1a1d38" opacity=".85"/>
  <path d="M0 880Q500 790 900 880T1600 850V1000H0Z" fill="#121427"/>`;

// The folders have to exist first, as sharp does not create them.
for (const folder of ['workflow-tokens', 'themes']) mkdirSync(join(resources, folder), { recursive: true });
for (const [name, look] of Object.entries(TOKENS)) {
  await picture(512, 512, coin(look))
    .png({ palette: true })
    .toFile(join(resources, 'workflow-tokens', `${name}.png`));
}
await picture(1600, 1000, HAZE)
  .jpeg({ quality: 88 })
  .toFile(join(resources, 'themes', 'haze.jpg'));
