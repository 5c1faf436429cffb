import type { SessionEntry } from '@ostral/core/transcript/session-entry';
import { debug } from '../../logging/debug';
import { importSdkSessionStoreEntries, type SdkTranscriptBinding } from './sdk-session-store';
import { type ProjectionContext, projectSdkStoreRowsToOstralTranscript } from './transcript-projection';

/** The entries of one engine transcript; empty on any failure. */
export async function readSdkTranscriptFromBinding(
  binding: SdkTranscriptBinding,
  context: ProjectionContext = {},
): Promise<SessionEntry[]> {
  try {
    const rows = await importSdkSessionStoreEntries(binding);
    return projectSdkStoreRowsToOstralTranscript(rows ?? [], binding.sdkSessionId, context);
  } catch (error) {
    debug(`[read-transcript] SDK transcript import failed for ${binding.sdkSessionId}:`, error);
    return [];
  }
}
