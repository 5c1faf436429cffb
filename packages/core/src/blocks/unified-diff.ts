export interface DiffLine {
  kind: 'context' | 'addition' | 'deletion';
  text: string;
  oldNumber?: number;
  newNumber?: number;
}

interface DiffHunk {
  header: string;
  lines: DiffLine[];
}

export interface FileDiff {
  name: string;
  hunks: DiffHunk[];
}

const HUNK_HEADER = /^@@\s/;
const HUNK_STARTS = /^@@\s+-(\d+)\S*\s+\+(\d+)/;

function startsOf(header: string): { old: number; new: number } {
  const [, oldStart = 1, newStart = 1] = HUNK_STARTS.exec(header) ?? [];
  return { old: Number(oldStart), new: Number(newStart) };
}

function readHunkLine(line: string, next: { old: number; new: number }): DiffLine {
  if (line.startsWith('+')) return { kind: 'addition', text: line.slice(1), newNumber: next.new++ };
  if (line.startsWith('-')) return { kind: 'deletion', text: line.slice(1), oldNumber: next.old++ };
  return { kind: 'context', text: line.replace(/^ /, ''), oldNumber: next.old++, newNumber: next.new++ };
}

/** For lines that are known to be a hunk's. In a patch, a removed "-- a" before an added "++ b" names a file. */
export function readHunk(header: string, lines: readonly string[]): DiffHunk {
  const next = startsOf(header);
  return { header, lines: lines.map((line) => readHunkLine(line.replace(/\r$/, ''), next)) };
}

/**
 * The files of a patch. The counts in hunk headers are not trusted, since a model often gets them wrong and a
 * patch that is still streaming has not reached them.
 */
export function parsePatchFiles(patch: string, defaultName = 'file'): FileDiff[] {
  const lines = patch.replace(/\r?\n$/, '').split(/\r?\n/);
  const files: FileDiff[] = [];
  let file: FileDiff = { name: defaultName, hunks: [] };
  let next = { old: 1, new: 1 };

  for (const [index, line] of lines.entries()) {
    const hunk = file.hunks.at(-1);
    const opensFile =
      line.startsWith('diff --') || (line.startsWith('--- ') && lines[index + 1]?.startsWith('+++ '));
    if (opensFile) {
      if (hunk) file = { name: defaultName, hunks: [] };
    } else if (HUNK_HEADER.test(line)) {
      next = startsOf(line);
      if (!hunk) files.push(file);
      file.hunks.push({ header: line, lines: [] });
    } else if (!hunk) {
      file.name = /^\+\+\+ (?:b\/)?([^\t]+)/.exec(line)?.[1] ?? file.name;
    } else if (!line.startsWith('\\ ')) {
      hunk.lines.push(readHunkLine(line, next));
    }
  }
  return files;
}

/** Makes a patch of a bare list of changed lines. */
export function withDiffHunkHeader(text: string): string {
  if (/^@@\s/m.test(text)) return text;
  // File names with no hunk header after them are not changed lines.
  const [, names = '--- a/file\n+++ b/file\n', body = ''] =
    /^(--- .*\n\+\+\+ .*\n)?([\s\S]*)/.exec(text) ?? [];
  const countWithout = (sign: string) => body.split('\n').filter((line) => !line.startsWith(sign)).length;
  return `${names}@@ -1,${countWithout('+')} +1,${countWithout('-')} @@\n${body}`;
}

/** What a block in an answer changes. No view names the files, so a patch of several is clearer as it was written. */
export function readDiffBlock(code: string): FileDiff | undefined {
  const [fileDiff, otherFile] = parsePatchFiles(withDiffHunkHeader(code));
  return otherFile ? undefined : fileDiff;
}

/** The first file of a diff that a tool reported. */
export function parseUnifiedDiff(text: string, fileName: string): FileDiff | undefined {
  return parsePatchFiles(text, fileName)[0];
}

export function countFileDiffChanges({ hunks }: FileDiff) {
  const kinds = hunks.flatMap(({ lines }) => lines.map(({ kind }) => kind));
  return {
    additions: kinds.filter((kind) => kind === 'addition').length,
    deletions: kinds.filter((kind) => kind === 'deletion').length,
  };
}

export function countUnifiedDiffChanges(text: string, fileName = 'file') {
  const fileDiff = parseUnifiedDiff(text, fileName);
  return fileDiff && countFileDiffChanges(fileDiff);
}
