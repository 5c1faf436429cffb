/** A display formula has its own lines, and none of them is blank. */
const MATH = /^([ \t]*)\\\[((?:(?!\\\]|\n[ \t]*\n)[\s\S])+)\\\][ \t]*$|\\\(([^\n]+?)\\\)/gm;

/** Models write math as \(…\) and \[…\] too. Both become the dollar form that the parser knows. */
export function withDollarMath(text: string): string {
  return text.replace(MATH, (_written, indent, display, inline) =>
    display ? `${indent}$$\n${indent}${display.trim()}\n${indent}$$` : `$$${inline.trim()}$$`,
  );
}
