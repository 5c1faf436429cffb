/** The formula itself, which holds no blank line. */
const upTo = (end: string) => String.raw`((?:(?!${end}|\n[ \t>]*\n)[\s\S])+?)${end}`;
const BRACKETS = upTo(String.raw`\\\]`);
const DOLLARS = upTo(String.raw`\$\$`);

const ON_OWN_LINES = String.raw`^([ \t]*)(?:\\\[${BRACKETS}|\$\$(?!\$)${DOLLARS})[ \t]*$`;
/** Not in an address, as in "https://…/wiki/Shebang_\(Unix\)". */
const IN_LINE = String.raw`(?<!\w|://\S*)\\\(([^\n]+?)\\\)`;
/** Below its dollar signs in a quote or an item, whose own marks stand before them. */
const IN_BLOCK = String.raw`\$\$(?<=^[ \t>*+.)\d-]*\$\$)[ \t]*\n${DOLLARS}[ \t]*$`;
const TOUCHED = String.raw`(?<!\$)\$\$(?![\s$).,;:!?*])${DOLLARS}(?<![\s(]\$\$)(?!\$)`;
const MATH = new RegExp([ON_OWN_LINES, IN_LINE, IN_BLOCK, TOUCHED, String.raw`\$\$+`].join('|'), 'gm');

/**
 * Models write math as \(…\) and \[…\] too, and begin a display formula right behind its dollar signs. All become the form that
 * the parser knows. Any other "$$" tells how dear a restaurant is, and would make math of all that follows.
 */
export function withDollarMath(text: string): string {
  return text.replace(MATH, (written, indent, bracketed, display = bracketed, inline) => {
    if (display) return `${indent}$$\n${indent}${display.trim()}\n${indent}$$`;
    if (inline) return `$$${inline.trim()}$$`;
    return /^\$+$/.test(written) ? written.replaceAll('$', '\\$&') : written;
  });
}
