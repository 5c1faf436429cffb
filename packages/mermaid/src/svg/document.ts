/*
 * Wraps a finished drawing in the root `svg` element. The parts keep their own coordinates, and
 * the view box is moved to fit them. The colours become CSS variables on the root, which the rest
 * of the markup refers to by name.
 */
import type { Box } from '../layout/geometry';
import { element } from './element';
import { COLOR } from './palette';

/** CSS colour texts. References to a page's variables make the drawing follow its theme. */
export interface MermaidRenderOptions {
  bg: string;
  fg: string;
  accent: string;
  line: string;
  muted: string;
  surface: string;
  border: string;
  /**
   * Leaves out the backing rect alone; the background variable stays, as label patches and hollow
   * markers are filled with it.
   */
  transparent?: boolean;
}

export interface Drawing {
  bounds: Box;
  markers: string[];
  /**
   * Later parts are painted over earlier ones.
   */
  parts: string[];
}

const PADDING = 16;

export function svgDocument({ bounds, markers, parts }: Drawing, options: MermaidRenderOptions): string {
  const canvas = {
    x: Math.floor(bounds.x - PADDING),
    y: Math.floor(bounds.y - PADDING),
    width: Math.ceil(bounds.width + 2 * PADDING),
    height: Math.ceil(bounds.height + 2 * PADDING),
  };
  // With "--_" in front, these keys must match the names in `COLOR`.
  const variables = {
    bg: options.bg,
    text: options.fg,
    'text-muted': options.muted,
    line: options.line,
    arrow: options.accent,
    surface: options.surface,
    border: options.border,
  };
  return element(
    'svg',
    {
      // Readers take the first width and height in the text as the diagram's size.
      width: canvas.width,
      height: canvas.height,
      viewBox: `${canvas.x} ${canvas.y} ${canvas.width} ${canvas.height}`,
      xmlns: 'http://www.w3.org/2000/svg',
      'font-family': "'Inter Variable', Inter, system-ui, sans-serif",
      style: Object.entries(variables)
        .map(([name, value]) => `--_${name}:${value}`)
        .join(';'),
    },
    element('defs', {}, ...markers),
    options.transparent ? '' : element('rect', { ...canvas, fill: COLOR.background }),
    parts.join(''),
  );
}
