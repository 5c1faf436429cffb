import { isRecord } from '@ostral/core/json/is-record';
import { optionalString } from '@ostral/core/json/loose-values';
import type { EngineRow } from './classify-user-row';
import { linesOf, rewriteLines } from './transcript-lines';

const UUID = /[\da-f]{8}(?:-[\da-f]{4}){3}-[\da-f]{12}/g;
const PLACEHOLDER = { type: 'text', text: '[A picture or document was here. It is no longer attached.]' };

function parseLine(line: string): EngineRow {
  try {
    const row: unknown = JSON.parse(line);
    return isRecord(row) ? row : {};
  } catch {
    return {};
  }
}

function withoutMedia(content: unknown): unknown {
  if (!Array.isArray(content)) return content;
  return content.map((block) => {
    if (!isRecord(block)) return block;
    if (block.type === 'image' || block.type === 'document') return PLACEHOLDER;
    return 'content' in block ? { ...block, content: withoutMedia(block.content) } : block;
  });
}

/**
 * The engine gives each row that it copies a new uuid. This gives them back their old ones, by which the application
 * knows their attachments and its own rows between them. No process may have the transcript open yet.
 */
export async function restoreCopiedTranscript(transcriptPath: string, dropMedia = false): Promise<void> {
  const originals = new Map<unknown, string>();
  for await (const line of linesOf(transcriptPath)) {
    const { uuid, forkedFrom } = parseLine(line.toString());
    const original = isRecord(forkedFrom) && optionalString(forkedFrom.messageUuid);
    if (original) originals.set(uuid, original);
  }
  await rewriteLines(transcriptPath, (line) => {
    const { message, ...row } = dropMedia ? parseLine(line) : {};
    const text = isRecord(message)
      ? JSON.stringify({ ...row, message: { ...message, content: withoutMedia(message.content) } })
      : line;
    return text.replace(UUID, (uuid) => originals.get(uuid) ?? uuid);
  });
}
