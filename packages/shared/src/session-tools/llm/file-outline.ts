/**
 * Sketches a long file as four stretches of lines, each with the kinds of line found in it. A kind
 * counts as present as soon as one trimmed line begins like it, and a line can count for several.
 */
const STRETCHES = 4;

const LINE_KINDS = Object.entries({
  imports: /^(import|from|require|use)\b/,
  exports: /^export\b/,
  functions: /^(async\s+)?(function|const\s+\w+\s*=.*=>|(def|fn)\s)/,
  classes: /^(class|struct|interface|type)\s/,
  tests: /^((describe|it|test)\b|def test_)/,
  comments: /^(\/\/|\/\*|#|"""|''')/,
  config: /^["']?\w+["']?\s*[:=]/,
});

function summarizeSection(lines: string[]): string {
  if (lines.length === 0) return '(empty)';
  const kinds = LINE_KINDS.filter(([, pattern]) => lines.some((line) => pattern.test(line.trim())));
  return kinds.map(([kind]) => kind).join(', ') || 'code/text';
}

/** What each quarter of a long file holds, so that the agent can choose a range. */
export function outlineFile(lines: string[]): string[] {
  // Rounded up, so the last stretch can be shorter: 2001 lines give stretches of 501, and the
  // fourth runs from 1504 to 2001.
  const size = Math.ceil(lines.length / STRETCHES);
  return Array.from({ length: STRETCHES }, (_, index) => {
    const start = index * size;
    const end = Math.min(start + size, lines.length);
    return `  Lines ${start + 1}-${end}: ${summarizeSection(lines.slice(start, end))}`;
  });
}
