import type { DiffLine } from '@ostral/core/blocks/unified-diff';

/** The rows of a split view: a run of removed lines lies beside the run of added lines that follows it. */
export function pairDiffLines(lines: readonly DiffLine[]): { before?: DiffLine; after?: DiffLine }[] {
  const rows: { before?: DiffLine; after?: DiffLine }[] = [];
  let firstUnpaired = 0;
  for (const line of lines) {
    if (line.kind === 'deletion') rows.push({ before: line });
    else if (line.kind === 'context') firstUnpaired = rows.push({ before: line, after: line });
    else {
      rows[firstUnpaired] = { ...rows[firstUnpaired], after: line };
      firstUnpaired += 1;
    }
  }
  return rows;
}
