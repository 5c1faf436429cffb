import { parse } from 'node:path';
import { IMAGE_LIMITS } from '@ostral/core/files/file-attachment';
import type { Sharp } from 'sharp';
import { isHeicImage } from './heic';

interface ImageFile {
  buffer: Buffer;
  mimeType: string;
  name: string;
}

interface Size {
  width: number;
  height: number;
}

export interface PreparedImage extends ImageFile {
  /** What the image came in; present only when it had to be encoded anew. */
  reencodedFrom?: Size & { pageCount: number };
}

/** What the agent's tool shows, going by the ending. Chrome on Windows saves photos as .jfif, and sites have .avif. */
const SHOWN_FORMATS = new Set(['jpeg', 'png', 'gif', 'webp', 'svg']);
export const SHOWN_NAME = /\.(?:jpe?g|png|gif|webp|svg)$/i;

const { MAX_SIZE, MAX_DIMENSION, OPTIMAL_EDGE, JPEG_QUALITY_HIGH, JPEG_QUALITY_FALLBACK } = IMAGE_LIMITS;

function replaceExtension(name: string, extension: string): string {
  return name.slice(0, name.length - parse(name).ext.length) + extension;
}

const asJpeg = (buffer: Buffer, name: string): ImageFile => ({
  buffer,
  mimeType: 'image/jpeg',
  name: replaceExtension(name, '.jpg'),
});

function scaleToFit({ width, height }: Size): Size | undefined {
  const longerEdge = Math.max(width, height);
  const limit = [MAX_DIMENSION, OPTIMAL_EDGE].find((edge) => longerEdge > edge);
  if (!limit) return undefined;
  const fit = (edge: number) => Math.max(1, Math.floor((edge * limit) / longerEdge));
  return { width: fit(width), height: fit(height) };
}

async function readSize(image: Sharp): Promise<Size & { format: string; pageCount: number }> {
  const { autoOrient, format, pages = 1 } = await image.metadata();
  // The frames of an animation are no pages.
  return { ...autoOrient, format, pageCount: format === 'tiff' ? pages : 1 };
}

async function encodeJpeg(image: Sharp, name: string, quality: number): Promise<ImageFile> {
  // JPEG has no transparency, and dark text would vanish on the default black.
  return asJpeg(await image.clone().flatten({ background: 'white' }).jpeg({ quality }).toBuffer(), name);
}

/** The best encoding that is worth trying before the fallback quality. */
async function encodeAtBest(
  image: Sharp,
  { mimeType, name }: ImageFile,
  isLossless: boolean,
): Promise<ImageFile | undefined> {
  if (/^image\/jpe?g$/i.test(mimeType)) return encodeJpeg(image, name, JPEG_QUALITY_HIGH);
  if (!isLossless) return undefined;
  return {
    buffer: await image.clone().png().toBuffer(),
    mimeType: 'image/png',
    name: replaceExtension(name, '.png'),
  };
}

/** Turns a picture into one that the model accepts. One that already fits keeps its bytes. */
export async function prepareImageAttachmentForStorage(
  incoming: ImageFile,
  transcodeHeicToJpeg: (bytes: Buffer) => Promise<Uint8Array>,
): Promise<PreparedImage> {
  const file = isHeicImage(incoming.mimeType, incoming.buffer)
    ? asJpeg(Buffer.from(await transcodeHeicToJpeg(incoming.buffer)), incoming.name)
    : incoming;
  const { default: sharp } = await import('sharp');
  // Encoding drops the orientation tag, so the pixels are turned instead.
  const image = sharp(file.buffer, { autoOrient: true, failOn: 'none' });
  const { format, ...size } = await readSize(image).catch((cause) => {
    throw new Error('Could not decode image. Please use a supported image format.', { cause });
  });
  if (!(size.width > 0 && size.height > 0))
    throw new Error('Could not read image dimensions. Please use a supported image format.');

  const target = scaleToFit(size);
  const isShown = SHOWN_FORMATS.has(format);
  if (!target && isShown && file.buffer.length <= MAX_SIZE)
    return SHOWN_NAME.test(file.name) ? file : { ...file, name: replaceExtension(file.name, `.${format}`) };
  if (target) image.resize({ ...target, fit: 'fill' });
  const best = await encodeAtBest(image, file, target !== undefined || !isShown);
  const encoded =
    best && best.buffer.length <= MAX_SIZE ? best : await encodeJpeg(image, file.name, JPEG_QUALITY_FALLBACK);
  if (encoded.buffer.length > MAX_SIZE) {
    const megabytes = (encoded.buffer.length / 1024 ** 2).toFixed(1);
    throw new Error(
      `Image still too large after resize/compression (${megabytes}MB). Please use a smaller image.`,
    );
  }
  return { ...encoded, reencodedFrom: size };
}
