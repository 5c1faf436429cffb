/*
 * Names the files that the user chose for a message but that could not be attached to it. Without
 * such files there is no note, so the agent hears nothing of the matter.
 */
import { createOstralContextBlock } from '@ostral/core/agent/context-block';
import { quoteName } from '@ostral/core/text/quoted-text';
import type { SessionTurnRequest } from '../turn-request';
import type { Note } from './note';

/** The agent would take what it got for all there was. */
export function describeMissingFiles({
  options: { missingFiles = [] },
}: SessionTurnRequest): Note | undefined {
  if (missingFiles.length === 0) return undefined;
  const text = `The user chose more files for this message than you have. These could not be attached: ${missingFiles.map(quoteName).join(', ')}. Tell the user so where it matters.`;
  return { contextBlocks: [createOstralContextBlock('missing_files', text)] };
}
