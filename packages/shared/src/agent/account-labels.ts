import { onOneLine } from '@ostral/core/text/quoted-text';

/** Tells the model which account stands behind each MCP server key. */
export function formatAccountLabels(labels: Record<string, string>): string | undefined {
  const lines = Object.keys(labels)
    .sort()
    .flatMap((key) => (labels[key] ? `${key}: ${onOneLine(labels[key])}` : []));
  return lines.length > 0 ? ['<accounts>', ...lines, '</accounts>'].join('\n') : undefined;
}
