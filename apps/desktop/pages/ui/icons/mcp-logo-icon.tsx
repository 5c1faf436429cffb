/*
 * Draws a fixed SVG, 24 pixels wide and high, in the surrounding text colour; the caller's props
 * are spread last, so they replace any of these defaults.
 */
import type { ComponentProps } from 'react';

/** Three interlocking strokes, for the Model Context Protocol. */
export function McpLogoIcon(props: ComponentProps<'svg'>) {
  return (
    <svg
      viewBox="18 22 150 170"
      width={24}
      height={24}
      fill="none"
      stroke="currentColor"
      strokeWidth={12}
      strokeLinecap="round"
      {...props}
    >
      <title>MCP</title>
      <path d="M26 98 90 34a23 23 0 0 1 33 33l-48 48" />
      <path d="m123 67a23 23 0 0 1 33 33l-60 60a8 8 0 0 0 0 12l12 12" />
      <path d="M106 51 59 98a23 23 0 0 0 33 33l47-47" />
    </svg>
  );
}
