import { markdownPreview } from '@ostral/core/markdown/markdown-preview';
import { truncate } from '@ostral/core/text/truncate';

const PREVIEW_TITLE_LENGTH = 50;

/** A session's name; until it has one, the start of its preview. */
export function getSessionDisplayTitle({ name, preview }: { name?: string; preview?: string }): string {
  return name?.trim() || truncate(markdownPreview(preview), PREVIEW_TITLE_LENGTH) || 'New chat';
}
