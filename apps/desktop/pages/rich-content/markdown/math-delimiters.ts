// Code comes first, so that what looks like math inside it is left alone.
const MATH =
  /(^ {0,3}(`{3,}|~{3,})[\s\S]*?(?:^ {0,3}\2|$(?![\s\S])))|(`+)[^`]+\3|^([ \t]*)\\\[([\s\S]+?)\\\][ \t]*$|\\\(([^\n]+?)\\\)/gm;

/** Models write math as \(…\) and \[…\] too. Both become the dollar form that the parser knows. */
export function withDollarMath(text: string): string {
  if (!text.includes('\\(') && !text.includes('\\[')) return text;
  return text.replace(MATH, (written, _block, _fence, _ticks, indent, display, inline) => {
    if (display) return `${indent}$$\n${indent}${display.trim()}\n${indent}$$`;
    return inline ? `$$${inline.trim()}$$` : written;
  });
}
