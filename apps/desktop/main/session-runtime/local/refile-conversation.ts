import { existsSync } from 'node:fs';
import { cp, readFile, rm } from 'node:fs/promises';
import { basename, join } from 'node:path';
import type { SessionEntry } from '@ostral/core/transcript/session-entry';
import { atomicWriteFile } from '@ostral/shared/files/atomic-write';
import { renameFolder, renameFolderInTranscript } from '@ostral/shared/sessions/engine/rename-folder';
import { sdkProjectDirFromCwd } from '@ostral/shared/sessions/engine/sdk-session-store';
import {
  type BoundSession,
  localClaudeSdkRuntimeBindingFromSession,
  resolveLocalClaudeSdkTranscriptPath,
  setLocalClaudeSdkRuntimeBinding,
} from './runtime-binding';

interface Move {
  /** Where the chat was, or the one that it is a copy of. */
  from: string;
  to: string;
  /** Whether another chat goes on with the same conversation in the former place. */
  isShared?: boolean;
  /** Whether the files are not in the new place, so that the conversation goes on naming the former one. */
  keepsPaths?: boolean;
}

/**
 * Lets a chat go on in another folder. The conversation names that in place of the former one, or the agent would go on
 * with the files there, unless they stay.
 */
export async function refileConversation(
  session: BoundSession & { workingDirectory?: string; entries?: SessionEntry[] },
  { from, to, isShared = false, keepsPaths = false }: Move,
): Promise<void> {
  const binding = localClaudeSdkRuntimeBindingFromSession(session);
  const transcriptPath = await resolveLocalClaudeSdkTranscriptPath(session);
  const sdkCwd = binding.sdkCwd === from ? to : binding.sdkCwd;
  if (transcriptPath && sdkCwd) {
    // The engine looks for a transcript under the path of its folder. What its sub-agents wrote is in a folder beside it.
    const projectDir = sdkProjectDirFromCwd(sdkCwd);
    for (const path of [transcriptPath, transcriptPath.replace(/\.jsonl$/, '')]) {
      const target = join(projectDir, basename(path));
      // A chat that comes back to a folder may have left rows there.
      if (!existsSync(path) || path === target) continue;
      await cp(path, target, { recursive: true, preserveTimestamps: true });
      if (!isShared) await rm(path, { recursive: true });
    }
    const target = join(projectDir, basename(transcriptPath));
    if (!keepsPaths)
      await atomicWriteFile(target, renameFolderInTranscript(await readFile(target, 'utf8'), from, to));
  }
  setLocalClaudeSdkRuntimeBinding(session, { ...binding, sdkCwd });
  if (keepsPaths) return;
  if (session.workingDirectory === from) session.workingDirectory = to;
  session.entries = session.entries?.map((entry) => {
    const json = JSON.stringify(entry);
    const renamed = renameFolder(json, from, to);
    // A turn may hold the row that it has just added.
    return renamed === json ? entry : JSON.parse(renamed);
  });
}
