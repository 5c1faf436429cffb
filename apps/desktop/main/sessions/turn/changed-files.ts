import { stat } from 'node:fs/promises';
import { createOstralContextBlock, type OstralContextBlock } from '@ostral/core/agent/context-block';
import { textOf } from '@ostral/core/json/loose-values';
import { quoteName } from '@ostral/core/text/quoted-text';
import type { ContentBlock } from '@ostral/core/transcript/content-block';
import { blocksOf } from '@ostral/core/transcript/entry-blocks';
import { parseWorkResultToolCall } from '@ostral/core/work-results/work-result';
import { expandPath } from '@ostral/shared/paths/portable-path';
import { getSessionPath } from '@ostral/shared/sessions/session-paths';
import type { SessionInstance } from '../session-instance';

const TIME_OF_CHANGE = { dateStyle: 'medium', timeStyle: 'short' } as const;

function resultPath(block: ContentBlock, sessionPath: string): string | undefined {
  const result = block.type === 'tool_use' && parseWorkResultToolCall(block.name, block.input);
  if (!result || result.variant === 'link') return undefined;
  return textOf(block.input.originalPath) || expandPath(result.filePath, sessionPath);
}

/** The user's own files that were attached to a chat or handed over in it, with the time when each last was. */
function listExchangedFiles({ entries, workspace, id }: SessionInstance): Map<string, number> {
  const sessionPath = getSessionPath(workspace.rootPath, id);
  const files = new Map<string, number>();
  for (const entry of entries) {
    if (entry.type === 'system') continue;
    const attachments = (entry.type === 'user' && entry.ostral?.attachments) || [];
    const paths = [
      ...attachments.map(({ originalPath }) => originalPath),
      ...blocksOf(entry).map((block) => resultPath(block, sessionPath)),
    ];
    for (const path of paths) if (path) files.set(path, new Date(entry.timestamp ?? Date.now()).getTime());
  }
  return files;
}

/**
 * The engine tells its agent only of changed texts that it has read in their own place: not of a spreadsheet, nor of a
 * file that it knows from its copy.
 */
export async function describeChangedFiles(session: SessionInstance): Promise<OstralContextBlock[]> {
  const changes = await Promise.all(
    [...listExchangedFiles(session)].map(async ([path, since]) => {
      const changedAt = (await stat(path).catch(() => undefined))?.mtimeMs ?? 0;
      if (changedAt <= since) return [];
      return `${quoteName(path)} (last on ${new Date(changedAt).toLocaleString('en-US', TIME_OF_CHANGE)})`;
    }),
  );
  const changed = changes.flat().join(', ');
  if (!changed) return [];
  const text = `The user, or you, changed these files after they were attached or handed over: ${changed}. What you know of one from before that is out of date, so read it again before you rely on it.`;
  return [createOstralContextBlock('changed_files', text)];
}
