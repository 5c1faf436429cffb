import type { SessionEntry } from '@ostral/core/transcript/session-entry';

/** The text of the newest answer that the agent has finished. */
export function findLastAssistantResult({ entries }: { entries: readonly SessionEntry[] }): string | null {
  for (const entry of entries.toReversed()) {
    if (entry.type !== 'assistant' || !entry.message.stop_reason) continue;
    const texts = entry.message.content.flatMap((block) => (block.type === 'text' ? [block.text] : []));
    const text = texts.join('\n\n').trim();
    if (text) return text;
  }
  return null;
}

/** The body of the first fenced block, or the whole text when it has none. */
export function extractFencedBody(text: string): string | null {
  return (/```[\w-]* *\r?\n([\s\S]*?)```/.exec(text)?.[1] ?? text).trim() || null;
}
