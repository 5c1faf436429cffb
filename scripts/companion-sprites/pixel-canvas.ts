export type Point = readonly [x: number, y: number];

/** A frame of pixel art. x counts from the middle of the canvas, and y upwards from the ground. */
export class PixelCanvas {
  readonly width: number;
  readonly height: number;
  private pixels: (string | undefined)[];

  constructor(width: number, height: number) {
    this.width = width;
    this.height = height;
    this.pixels = Array.from({ length: width * height });
  }

  /** Colours are "rrggbb". The outermost pixels are kept free for the outline. */
  dot([x, y]: Point, colour: string): void {
    const column = Math.round(x) + Math.floor(this.width / 2);
    const row = this.height - 2 - Math.round(y);
    if (column > 0 && column < this.width - 1 && row > 0 && row < this.height - 1)
      this.pixels[row * this.width + column] = colour;
  }

  box([x, y]: Point, width: number, height: number, colour: string): void {
    for (let across = 0; across < width; across++)
      for (let up = 0; up < height; up++) this.dot([x + across, y + up], colour);
  }

  /** `colour` may depend on the offset from the centre, which is how markings are painted. */
  oval([x, y]: Point, [radiusX, radiusY]: Point, colour: string | ((offset: Point) => string)): void {
    for (let across = -radiusX; across <= radiusX; across++)
      for (let up = -radiusY; up <= radiusY; up++)
        if ((across / (radiusX + 0.5)) ** 2 + (up / (radiusY + 0.5)) ** 2 <= 1)
          this.dot([x + across, y + up], typeof colour === 'string' ? colour : colour([across, up]));
  }

  line([fromX, fromY]: Point, [toX, toY]: Point, colour: string, thickness = 1): void {
    const steps = Math.ceil(Math.max(Math.abs(toX - fromX), Math.abs(toY - fromY), 1));
    for (let step = 0; step <= steps; step++) {
      const along = step / steps;
      this.box([fromX + (toX - fromX) * along, fromY + (toY - fromY) * along], thickness, thickness, colour);
    }
  }

  outline(colour: string): void {
    const { pixels, width } = this;
    const touchesFigure = (index: number) => [-1, 1, -width, width].some((step) => pixels[index + step]);
    this.pixels = pixels.map((pixel, index) => pixel ?? (touchesFigure(index) ? colour : undefined));
  }

  toRgba(): Buffer {
    return Buffer.from(this.pixels.map((pixel) => (pixel ? `${pixel}ff` : '00000000')).join(''), 'hex');
  }
}
