import { type FileDiff, parseUnifiedDiff, readHunk } from '@ostral/core/blocks/unified-diff';
import { isRecord } from '@ostral/core/json/is-record';
import { textOf } from '@ostral/core/json/loose-values';
import { structuredPatch } from 'diff';

export interface FileChange {
  id: string;
  filePath: string;
  toolType: 'Edit' | 'Write';
  original: string;
  modified: string;
  /** Shown in place of the two versions. */
  unifiedDiff?: string;
  /** The same change was made wherever the file held the original. */
  everywhere?: boolean;
  error?: string;
}

interface FileCall {
  id: string;
  toolName: string;
  toolInput?: Record<string, unknown>;
  error?: string;
}

const pathOf = (value: unknown) => textOf(value) || 'unknown';

function changesOf({ id, toolName, toolInput: input, error }: FileCall): FileChange[] {
  if (!input || (toolName !== 'Edit' && toolName !== 'Write')) return [];
  const change: FileChange = {
    id,
    filePath: pathOf(input.file_path),
    toolType: toolName,
    original: '',
    modified: '',
    error,
  };
  if (toolName === 'Write') return [{ ...change, modified: textOf(input.content) }];
  if (!Array.isArray(input.changes))
    return [
      {
        ...change,
        original: textOf(input.old_string),
        modified: textOf(input.new_string),
        everywhere: input.replace_all === true,
      },
    ];
  return input.changes.filter(isRecord).map(({ path, diff }) => ({
    ...change,
    id: `${id}-${pathOf(path)}`,
    filePath: pathOf(path),
    unifiedDiff: textOf(diff),
  }));
}

export function collectFileChanges(calls: readonly FileCall[]): FileChange[] {
  return calls.flatMap(changesOf);
}

/** One group per file when consolidated, otherwise one per change. */
export function groupFileChanges(changes: readonly FileChange[], consolidated: boolean): FileChange[][] {
  const groups = new Map<string, FileChange[]>();
  for (const change of changes) {
    const key = consolidated ? change.filePath : change.id;
    groups.set(key, [...(groups.get(key) ?? []), change]);
  }
  return [...groups.values()];
}

const endsLine = (text: string) => text === '' || text.endsWith('\n');

/** Undefined for a failed change, and for a unified diff that cannot be read. */
export function diffOfChange({
  filePath,
  original,
  modified,
  unifiedDiff,
  error,
}: FileChange): FileDiff | undefined {
  if (error) return undefined;
  if (unifiedDiff !== undefined) return parseUnifiedDiff(unifiedDiff, filePath);
  // An edit quotes a piece of a file, in which the rest of the line may follow.
  const rest = endsLine(original) && endsLine(modified) ? '' : '\n';
  const { hunks } = structuredPatch(
    filePath,
    filePath,
    original && original + rest,
    modified && modified + rest,
  );
  return {
    name: filePath,
    hunks: hunks.map(({ oldStart, oldLines, newStart, newLines, lines }) =>
      readHunk(`@@ -${oldStart},${oldLines} +${newStart},${newLines} @@`, lines),
    ),
  };
}
