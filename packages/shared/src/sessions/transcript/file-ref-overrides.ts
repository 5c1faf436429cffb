/*
 * Records which session file each file result in the given rows shows, and later writes that path
 * back into rows that hold another one. Both directions look at assistant rows only and recognise
 * a file result by the same parser, so a call that does not parse as one is neither recorded nor
 * rewritten. The tool-use id is the only link between the two.
 */
import type { ContentBlock, ToolUseBlock } from '@ostral/core/transcript/content-block';
import { blocksOf } from '@ostral/core/transcript/entry-blocks';
import type { SessionEntry } from '@ostral/core/transcript/session-entry';
import { isSessionFileRef } from '@ostral/core/transcript/session-file-ref';
import { parseWorkResultToolCall } from '@ostral/core/work-results/work-result';

/**
 * By tool-use id, the session file that a work result shows. The engine's transcript keeps the absolute path
 * that the agent gave, from before the file was copied into the session.
 */
export type SessionFileRefOverrides = Record<string, SessionFileRefOverride>;

interface SessionFileRefOverride {
  ref: string;
  /** The user's own file, of which the session file is a copy. */
  originalPath?: string;
}

function presentedFile(block: ToolUseBlock) {
  const result = parseWorkResultToolCall(block.name, block.input);
  return result?.variant === 'file' ? result : undefined;
}

export function buildSessionFileRefOverrides(
  entries: readonly SessionEntry[],
): SessionFileRefOverrides | undefined {
  const overrides: SessionFileRefOverrides = {};
  for (const entry of entries) {
    if (entry.type !== 'assistant') continue;
    for (const block of blocksOf(entry)) {
      if (block.type !== 'tool_use' || typeof block.id !== 'string') continue;
      const { filePath: ref, originalPath } = presentedFile(block) ?? {};
      // Any other path is not worth restoring and is skipped. If an id occurs twice, the last
      // session file wins.
      if (ref && isSessionFileRef(ref)) overrides[block.id] = { ref, ...(originalPath && { originalPath }) };
    }
  }
  return Object.keys(overrides).length > 0 ? overrides : undefined;
}

function overrideBlock(block: ContentBlock, overrides: SessionFileRefOverrides): ContentBlock {
  if (block?.type !== 'tool_use') return block;
  // From { ref: 'data/x.csv', originalPath: '/mnt/x.csv' }, filePath becomes 'data/x.csv' and
  // source keeps just originalPath. Without an override both are empty and the block stays as it
  // is.
  const { ref: filePath, ...source } = overrides[block.id] ?? {};
  const shown = filePath && presentedFile(block)?.filePath;
  return shown && shown !== filePath ? { ...block, input: { ...block.input, ...source, filePath } } : block;
}

export function applySessionFileRefOverrides(
  entries: readonly SessionEntry[],
  overrides: SessionFileRefOverrides | undefined,
): SessionEntry[] {
  if (!overrides) return [...entries];
  return entries.map((entry) => {
    if (entry.type !== 'assistant' || !Array.isArray(entry.message.content)) return entry;
    const content = entry.message.content.map((block) => overrideBlock(block, overrides));
    // overrideBlock returns the same object when it changes nothing, so comparing identities is
    // enough. An untouched row also stays the same object, and hashes cached by entry remain
    // usable.
    const isChanged = content.some((block, index) => block !== entry.message.content[index]);
    return isChanged ? { ...entry, message: { ...entry.message, content } } : entry;
  });
}
