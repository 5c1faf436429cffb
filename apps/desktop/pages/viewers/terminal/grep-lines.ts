const NUMBERED_LINE = /^(\d+)([:-])(.*)/s;

/** Without a match the numbers begin something else, such as file names that are dates. */
export function looksLikeGrepLines(output: string): boolean {
  return output.split('\n', 5).some((line) => NUMBERED_LINE.test(line)) && /^\d+:/m.test(output);
}

/** A colon after the line number marks a match, a hyphen a line of context. */
export function parseGrepLines(output: string) {
  return output.split('\n').map((line) => {
    const [, lineNum = '', mark, content = line] = NUMBERED_LINE.exec(line) ?? [];
    return { lineNum, isMatch: mark === ':', content };
  });
}
