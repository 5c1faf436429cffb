/** The variables that `svgDocument` defines on the root element. */
export const COLOR = {
  background: 'var(--_bg)',
  text: 'var(--_text)',
  muted: 'var(--_text-muted)',
  line: 'var(--_line)',
  arrow: 'var(--_arrow)',
  surface: 'var(--_surface)',
  border: 'var(--_border)',
} as const;

export const CONNECTOR_WIDTH = 1.25;

export const CONNECTOR = { fill: 'none', stroke: COLOR.line, 'stroke-width': CONNECTOR_WIDTH };
export const SURFACE = { fill: COLOR.surface, stroke: COLOR.border };
