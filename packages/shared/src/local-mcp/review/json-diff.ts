import type { LocalMcpPatchPreview } from '@ostral/core/local-mcp/change-review';
import { formatJson } from '../config/owner-files';
import { redactMcpConfig } from '../secrets/redact-config';

export type RenderedDiff = Pick<LocalMcpPatchPreview, 'diff' | 'hasChanges' | 'hasVisibleChanges'>;

const listed = (sign: string, text: string) =>
  text
    .trimEnd()
    .split('\n')
    .map((line) => `${sign} ${line}`);

/** The whole file before and after, without its secrets. */
export function renderJsonDiff(
  path: string,
  before: Record<string, unknown>,
  after: Record<string, unknown>,
): RenderedDiff {
  const hasChanges = formatJson(before) !== formatJson(after);
  const shownBefore = formatJson(redactMcpConfig(before));
  const shownAfter = formatJson(redactMcpConfig(after));
  if (shownBefore === shownAfter) {
    const diff = hasChanges ? 'Only hidden/redacted config values changed.' : 'No config changes.';
    return { diff, hasChanges, hasVisibleChanges: false };
  }
  const lines = [`--- ${path}`, `+++ ${path}`, ...listed('-', shownBefore), ...listed('+', shownAfter)];
  return { diff: lines.join('\n'), hasChanges, hasVisibleChanges: true };
}
