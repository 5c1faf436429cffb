import { existsSync, realpathSync } from 'node:fs';
import { cp, rm } from 'node:fs/promises';
import { basename, join } from 'node:path';
import type { SessionEntry } from '@ostral/core/transcript/session-entry';
import { renameFolder, renameFolderInRow } from '@ostral/shared/sessions/engine/rename-folder';
import { sdkProjectDirFromCwd } from '@ostral/shared/sessions/engine/sdk-session-store';
import { rewriteLines } from '@ostral/shared/sessions/engine/transcript-lines';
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

/** On Windows and most Macs, names that differ only in capitals are one. */
const isSamePlace = (path: string, target: string) =>
  existsSync(target) && realpathSync.native(path) === realpathSync.native(target);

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
  const renamed: [former: string, current: string][] = keepsPaths ? [] : [[from, to]];
  if (transcriptPath && sdkCwd) {
    // The engine looks for a transcript under the path of its folder.
    const target = join(sdkProjectDirFromCwd(sdkCwd), basename(transcriptPath));
    const move = async (path: string, place: string) => {
      if (!existsSync(path) || isSamePlace(path, place)) return false;
      await cp(path, place, { recursive: true, preserveTimestamps: true });
      if (!isShared) await rm(path, { recursive: true });
      return true;
    };
    await move(transcriptPath, target);
    // Beside it is what its sub-agents wrote, and long outputs, which the agent knows by their paths.
    const [former, current] = [transcriptPath, target].map((path) => path.replace(/\.jsonl$/, '')) as [
      string,
      string,
    ];
    if (await move(former, current)) renamed.push([former, current]);
    if (renamed.length > 0)
      await rewriteLines(target, (line) =>
        renamed.reduce((text, folders) => renameFolderInRow(text, ...folders), line),
      );
  }
  setLocalClaudeSdkRuntimeBinding(session, { ...binding, sdkCwd });
  if (!keepsPaths && session.workingDirectory === from) session.workingDirectory = to;
  if (renamed.length === 0) return;
  session.entries = session.entries?.map((entry) => {
    const json = JSON.stringify(entry);
    const current = renamed.reduce((text, folders) => renameFolder(text, ...folders), json);
    // A turn may hold the row that it has just added.
    return current === json ? entry : JSON.parse(current);
  });
}
