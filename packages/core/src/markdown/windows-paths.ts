/** With blanks only where a further folder follows. */
const NAME = String.raw`(?:[^\\/:*?"<>|.,;\n]+(?<=\S)(?=\\)|[^\s\\]*)`;
const START = String.raw`(?<![\w\\]|\b[a-z]:)(?:[a-z]:|%\w+%|\.{1,2}(?=\\[\w.])|\\\\[\w.?][^\s\\]*)`;
const MATH_OR_PATH = new RegExp(String.raw`(\$\$[\s\S]+?\$\$)|${START}(?:\\(?!\\)${NAME})+`, 'gi');
/** Before the end of a line, it would be a break. */
const ESCAPE = /\\(?:[!-/:-@[-\x60{-~]|$)/;
/** Two asterisks end bold words, and no name has any. */
const SIGNS = /[\\_<]|(?<=\\)\*(?!\*)/g;

/**
 * People and models write a path as it is, where Markdown would take the backslashes in "\\server\data\_old" for escapes. One
 * that begins with two for each is written in Markdown.
 */
export function withWholePaths(text: string): string {
  return text.replace(MATH_OR_PATH, (written, math) =>
    math || !ESCAPE.test(written) ? written : written.replace(SIGNS, '\\$&'),
  );
}
