import type { SessionEntry } from '@ostral/core/transcript/session-entry';
import { debug } from '../../logging/debug';
import {
  readSessionStoreFile,
  readSessionStoreFileEnd,
  type SdkTranscriptBinding,
} from './sdk-session-store';
import { type ProjectionContext, projectSdkStoreRowsToOstralTranscript } from './transcript-projection';

const TRANSCRIPT_END_BYTES = 256 * 1024;
/** Enough to fill a window. */
const TRANSCRIPT_END_ROWS = 20;

/** The entries of one engine transcript; empty on any failure. */
export async function readSdkTranscriptFromBinding(
  binding: SdkTranscriptBinding,
  context: ProjectionContext = {},
): Promise<SessionEntry[]> {
  try {
    const rows = await readSessionStoreFile(binding);
    return rows ? await projectSdkStoreRowsToOstralTranscript(rows, binding.sdkSessionId, context) : [];
  } catch (error) {
    debug(`[read-transcript] failed to read SDK transcript ${binding.sdkSessionId}:`, error);
    return [];
  }
}

/** The newest entries of a long engine transcript, read without the rest; empty for a short one and on any failure. */
export async function readSdkTranscriptEnd(
  binding: Required<SdkTranscriptBinding>,
  context: ProjectionContext = {},
): Promise<SessionEntry[]> {
  try {
    for (let byteCount = TRANSCRIPT_END_BYTES; ; byteCount *= 4) {
      const rows = await readSessionStoreFileEnd(binding, byteCount);
      if (!rows) return [];
      const entries = await projectSdkStoreRowsToOstralTranscript(rows, binding.sdkSessionId, context);
      if (entries.length >= TRANSCRIPT_END_ROWS) return entries;
    }
  } catch (error) {
    debug(`[read-transcript] failed to read the end of SDK transcript ${binding.sdkSessionId}:`, error);
    return [];
  }
}
