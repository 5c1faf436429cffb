/*
 * Turns the result texts of the built-in read, shell, search and web search tools into the fields
 * their views need. The parsers look for the JSON shape they know and otherwise fall back to the
 * text, so an unexpected result is still shown. They keep no state and do not depend on one
 * another's order; the grep and glob functions also compose a command line, which is for display.
 */
import { isRecord } from '@ostral/core/json/is-record';
import { optionalNumber } from '@ostral/core/json/loose-values';
import { parseJsonObject } from '@ostral/core/json/parse-json-object';
import { tryParseJson } from '@ostral/core/json/try-parse-json';
import { asText } from './result-text';

/**
 * Shells report 130 for a command ended by an interrupt: 128 plus signal number 2.
 */
const INTERRUPTED_EXIT_CODE = 130;
/**
 * The end of the line is accepted in place of a separator, so that an empty line of the file still
 * counts when nothing follows its number. Just the first separator is taken: "7\t8\tb" leaves
 * "8\tb".
 */
const NUMBERED_LINE = /^ *(\d+)(?:\t|→|$)/;
/** The engine appends notes for the model to what it has read. A line of the file would begin with its number. */
const TRAILING_NOTES = /\n+[<[][\s\S]*$/;
/** The note that only the start of a large file was read. */
const PARTIAL_VIEW = /PARTIAL view.*: showing lines \d+-\d+ of (\d+) total/;

/**
 * From numbered text, numLines and totalLines are set together, and then only for a partial read.
 */
interface ReadResult {
  content: string;
  startLine?: number;
  numLines?: number;
  totalLines?: number;
}

/** The engine numbers the lines it reads; the viewer has a gutter for that. */
function withoutLineNumbers(text: string): ReadResult {
  // The notes go first, then one final line break. Either would otherwise leave a last line
  // without a number, and the check below would take the whole text for unnumbered.
  const lines = text.replace(TRAILING_NOTES, '').replace(/\n$/, '').split('\n');
  // A line without a number becomes NaN, which equals nothing, so a single one is enough to fail
  // the check below.
  const numbers = lines.map((line) => Number(NUMBERED_LINE.exec(line)?.[1]));
  const [startLine = 1] = numbers;
  // The numbers must rise by one from line to line. In "2024\tbudget\n2019\told" the second would
  // have to be 2025, so the figures belong to the content and the text stays as it is, apart from
  // a reminder tag that encloses all of it.
  if (!numbers.every((number, index) => number === startLine + index))
    return { content: text.replace(/^<system-reminder>(.*)<\/system-reminder>$/s, '$1') };
  // The total is read from the original text, because lines has already lost its notes. Without a
  // partial note it is undefined, and the spread below adds nothing.
  const total = PARTIAL_VIEW.exec(TRAILING_NOTES.exec(text)?.[0] ?? '')?.[1];
  return {
    content: lines.map((line) => line.replace(NUMBERED_LINE, '')).join('\n'),
    startLine,
    ...(total && { numLines: lines.length, totalLines: Number(total) }),
  };
}

/**
 * A JSON result with a file object brings its own line data and needs no numbers removed. Anything
 * else is treated as numbered text.
 */
export function parseReadResult(text: string): ReadResult {
  const file = parseJsonObject(text)?.file;
  if (!isRecord(file)) return withoutLineNumbers(text);
  return {
    content: asText(file.content) ?? '',
    startLine: optionalNumber(file.startLine),
    numLines: optionalNumber(file.numLines),
    totalLines: optionalNumber(file.totalLines),
  };
}

/** A command that succeeds may print such words itself. */
function findExitCode(text: string, failed: boolean): string | undefined {
  // "Exit code 2" at the very start counts even without a failure. The form with a colon may stand
  // anywhere in the text, so it is searched for only when the call failed.
  return (/^(?:Error: )?Exit code (\d+)/.exec(text) ?? (failed ? /Exit code: (\d+)/.exec(text) : null))?.[1];
}

export function parseBashResult(text: string, failed: boolean): { output: string; exitCode?: number } {
  const result = parseJsonObject(text);
  // The keys are tested for presence, not for content, so a command that printed nothing still
  // gives an empty output instead of its raw JSON.
  if (result && ('stdout' in result || 'stderr' in result)) {
    const stderr = asText(result.stderr);
    // An interruption overrides whatever exit code the result holds. The error stream follows the
    // standard output on a new line, so their original interleaving is not kept.
    return {
      output: (asText(result.stdout) ?? '') + (stderr ? `\n${stderr}` : ''),
      exitCode: result.interrupted === true ? INTERRUPTED_EXIT_CODE : optionalNumber(result.exitCode),
    };
  }
  // A JSON object without those keys is what the command itself printed, so no exit code is looked
  // for in it.
  const code = result ? undefined : findExitCode(text, failed);
  return { output: text, exitCode: code === undefined ? undefined : Number(code) };
}

function linkLine(link: unknown): string | undefined {
  if (!isRecord(link) || typeof link.url !== 'string' || !URL.canParse(link.url)) return undefined;
  return `- [${new URL(link.url).hostname.replace(/^www\./, '')} - ${link.title}](${link.url})`;
}

export function formatWebSearchLinks(text: string): string {
  // The list ends at the first bracket that closes a line, so a bracket inside a title does not
  // cut it short. The replacement is a function because dollar signs in a replacement string would
  // be read as patterns.
  return text.replace(/Links: (\[[\s\S]*?\])$/gm, (_match, list: string) => {
    const links = tryParseJson(list);
    // Text that does not parse becomes one undefined line, so it takes the same way out as a bad
    // link: the whole list is shown as a JSON block, and no link is silently lost.
    const lines = Array.isArray(links) ? links.map(linkLine) : [undefined];
    return lines.every(Boolean) ? `**Links:**\n${lines.join('\n')}` : `Links:\n\`\`\`json\n${list}\n\`\`\``;
  });
}

export function grepTerminalView(text: string, pattern: string, path: string, outputMode: string) {
  const command = `grep "${pattern}" ${path} --${outputMode}`;
  const caption = `Search for "${pattern}"`;
  const { content, filenames, numFiles, numLines = 0 } = parseJsonObject(text) ?? {};
  // Content counts even when it is empty, and then wins over the file names. Without content the
  // file names become the lines, and without those the text is shown as it came.
  if (content !== undefined) {
    const counts = numFiles === undefined ? '' : ` (${numFiles} files, ${numLines} lines)`;
    return { command, output: asText(content) ?? '', description: caption + counts };
  }
  if (!Array.isArray(filenames)) return { command, output: text, description: caption };
  return { command, output: filenames.join('\n'), description: `${caption} (${filenames.length} files)` };
}

export function globTerminalView(text: string, pattern: string, path: string) {
  const command = `glob "${pattern}" in ${path}`;
  const caption = `Find files matching "${pattern}"`;
  const result = tryParseJson(text);
  if (Array.isArray(result))
    return { command, output: result.join('\n'), description: `${caption} (${result.length} matches)` };
  if (!isRecord(result) || !Array.isArray(result.filenames))
    return { command, output: text, description: caption };
  // A count of 0 beside actual names falls back to their number, which is why this is || and not
  // ??. Two names with numFiles 0 give "2 files".
  const count = `${optionalNumber(result.numFiles) || result.filenames.length} files${result.truncated === true ? ' (truncated)' : ''}`;
  return { command, output: result.filenames.join('\n'), description: `${caption} (${count})` };
}
