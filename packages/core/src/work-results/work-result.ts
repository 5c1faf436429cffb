import { isRecord } from '../json/is-record';
import { trimmedText } from '../text/trimmed-text';
import { matchesToolName } from '../tools/qualified-tool-name';

export const PRESENT_WORK_RESULT_TOOL_NAME = 'present_work_result';

/** A finished deliverable. `filePath` is absolute, or a session file reference when the file lies in the session. */
export type WorkResultArtifact = (
  | {
      variant: 'file';
      filePath: string;
      /** Where the user's own file is, of which the session has a copy. */
      originalPath?: string;
    }
  | { variant: 'link'; url: string }
) & {
  title?: string;
  summary?: string;
};

export function matchesWorkResultToolName(toolName: string | undefined): boolean {
  return matchesToolName(toolName, PRESENT_WORK_RESULT_TOOL_NAME);
}

export function isLikelyHttpUrl(value: string): boolean {
  return /^https?:\/\//i.test(value);
}

/** Null unless the call names exactly one of a file and a web address. */
export function parseWorkResultToolCall(
  toolName: string | undefined,
  input: unknown,
): WorkResultArtifact | null {
  if (!matchesWorkResultToolName(toolName) || !isRecord(input)) return null;
  const [filePath, originalPath, url, title, summary] = [
    input.filePath,
    input.originalPath,
    input.url,
    input.title,
    input.summary,
  ].map(trimmedText);
  const labels = { ...(title && { title }), ...(summary && { summary }) };
  if (filePath)
    return url ? null : { variant: 'file', filePath, ...(originalPath && { originalPath }), ...labels };
  return url && isLikelyHttpUrl(url) ? { variant: 'link', url, ...labels } : null;
}
