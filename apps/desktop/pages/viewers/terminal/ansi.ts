/** By foreground code. The background code of a colour is ten higher. */
const ANSI_COLORS: Record<number, string> = {
  30: '#1a1a1a',
  31: '#ef4444',
  32: '#22c55e',
  33: '#eab308',
  34: '#3b82f6',
  35: '#a855f7',
  36: '#06b6d4',
  37: '#e4e4e4',
  90: '#666666',
  91: '#f87171',
  92: '#4ade80',
  93: '#facc15',
  94: '#60a5fa',
  95: '#c084fc',
  96: '#22d3ee',
  97: '#ffffff',
};

// biome-ignore lint/suspicious/noControlCharactersInRegex: the escape character is what a colour sequence begins with
const COLOR_SEQUENCE = /\x1b\[([\d;]*)m/g;
/** A colour from a larger palette, whose numbers are no codes of their own. */
const PALETTE_COLOR = /(?<!\d)([34]8);(?:5;\d*|2(?:;\d*){3})/g;

interface AnsiStyle {
  fg?: string;
  bg?: string;
  bold?: boolean;
}

function applyCode(style: AnsiStyle, code: number): AnsiStyle {
  if (code === 0) return {};
  if (code === 1) return { ...style, bold: true };
  if (code === 39 || code in ANSI_COLORS) return { ...style, fg: ANSI_COLORS[code] };
  if (code === 49 || code - 10 in ANSI_COLORS) return { ...style, bg: ANSI_COLORS[code - 10] };
  return style;
}

export function parseAnsiSpans(output: string): (AnsiStyle & { text: string })[] {
  let style: AnsiStyle = {};
  // Splitting at a capturing pattern alternates text and parameters.
  return output.split(COLOR_SEQUENCE).flatMap((part, index) => {
    if (index % 2 === 0) return part ? [{ ...style, text: part }] : [];
    style = part.replace(PALETTE_COLOR, '$1').split(';').map(Number).reduce(applyCode, style);
    return [];
  });
}

export function stripAnsi(output: string): string {
  return output.replace(COLOR_SEQUENCE, '');
}
