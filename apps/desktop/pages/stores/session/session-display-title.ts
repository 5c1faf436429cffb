import { compactWhitespace } from '@ostral/core/text/compact-whitespace';
import { truncate } from '@ostral/core/text/truncate';

const PREVIEW_TITLE_LENGTH = 50;

/** A session's name; until it has one, the start of its preview. */
export function getSessionDisplayTitle({ name, preview }: { name?: string; preview?: string }): string {
  return name?.trim() || truncate(compactWhitespace(preview ?? ''), PREVIEW_TITLE_LENGTH) || 'New chat';
}
