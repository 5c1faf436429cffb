// Draws the application's icons into `resources`. Run it after changing the logo.
import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import sharp from 'sharp';

/**
 * Drawn in a 1024-unit square. The three subpaths overlap, so it needs the even-odd fill that draw
 * sets: the inner circle becomes a hole and the star inside it is solid again.
 */
const LOGO =
  'M512 64a448 448 0 1 0 0 896 448 448 0 0 0 0-896Zm0 112a336 336 0 1 1 0 672 336 336 0 0 1 0-672Zm0 88c22 154 94 226 248 248-154 22-226 94-248 248-22-154-94-226-248-248 154-22 226-94 248-248Z';
const BACKGROUNDS = { icon: '#1f2433', 'icon-dev': '#b4530a' };
const ICNS_SIZES = { ic07: 128, ic08: 256, ic09: 512, ic10: 1024 };

/**
 * Renders the logo on a rounded tile as a square PNG. At 0.625 the 1024-unit logo is 640 wide, and
 * the shift of 192 on either side centres it: 192 + 640 + 192 = 1024.
 */
function draw(background: string, size: number): Promise<Buffer> {
  const svg = `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 1024 1024">
    <rect x="100" y="100" width="824" height="824" rx="186" fill="${background}"/>
    <path transform="translate(192 192) scale(0.625)" fill="#fff" fill-rule="evenodd" d="${LOGO}"/>
  </svg>`;
  return sharp(Buffer.from(svg)).resize(size).png({ palette: true }).toBuffer();
}

function icnsChunk(type: string, data: Buffer): Buffer {
  // The four-letter type fills all eight bytes, twice over. The length then replaces the second
  // copy.
  const header = Buffer.alloc(8, type);
  // The length counts the header too, so 100 bytes of data give 108.
  header.writeUInt32BE(header.length + data.length, 4);
  return Buffer.concat([header, data]);
}

/** One 256-pixel image, a size that the format writes as 0. */
function ico(png: Buffer): Buffer {
  const header = Buffer.from([0, 0, 1, 0, 1, 0, 0, 0, 0, 0, 1, 0, 32, 0, 0, 0, 0, 0, 22, 0, 0, 0]);
  // Fills the four bytes left at zero. The 22 after them is the header's own length, where the PNG
  // begins.
  header.writeUInt32LE(png.length, 14);
  return Buffer.concat([header, png]);
}

for (const [name, background] of Object.entries(BACKGROUNDS)) {
  const base = join(import.meta.dirname, '../resources', name);
  const images = await Promise.all(
    Object.entries(ICNS_SIZES).map(async ([type, size]) => icnsChunk(type, await draw(background, size))),
  );
  writeFileSync(`${base}.png`, await draw(background, 512));
  writeFileSync(`${base}.ico`, ico(await draw(background, 256)));
  // The file is itself a chunk, with the images' chunks as its data.
  writeFileSync(`${base}.icns`, icnsChunk('icns', Buffer.concat(images)));
}
