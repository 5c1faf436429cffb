export interface Size {
  width: number;
  height: number;
}

const MIN_READABLE_HEIGHT = 280;

/** A diagram that is too wide by less than this is shrunk rather than scrolled. */
const MAX_SHRUNK_OVERFLOW = 200;

export function readSvgSize(svg: string): Size | undefined {
  const width = Number(/\swidth="([\d.]+)"/.exec(svg)?.[1]);
  const height = Number(/\sheight="([\d.]+)"/.exec(svg)?.[1]);
  return width > 0 && height > 0 ? { width, height } : undefined;
}

/** The scale at which a diagram stands in a message; undefined when it is simply centred at its own size. */
export function inlineDiagramScale({ width, height }: Size, areaWidth: number): number | undefined {
  const fitted = areaWidth / width;
  const staysReadable = height * fitted >= MIN_READABLE_HEIGHT;
  const scale = staysReadable ? 1 : Math.min(MIN_READABLE_HEIGHT / height, 1);
  const overflow = width * scale - areaWidth;
  if (overflow > 0 && overflow < MAX_SHRUNK_OVERFLOW) return fitted;
  return staysReadable && overflow <= 0 ? undefined : scale;
}
