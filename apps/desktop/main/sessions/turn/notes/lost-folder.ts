import { createOstralContextBlock } from '@ostral/core/agent/context-block';
import { quoteName } from '@ostral/core/text/quoted-text';
import { getSessionPath } from '@ostral/shared/sessions/session-paths';
import type { SessionInstance } from '../../session-instance';
import type { Note } from './note';

/** The agent would take it for empty, and make it anew with the first file that it writes there. */
export function describeLostFolder({ workspace, id }: SessionInstance, workingDirectory: string): Note {
  const text = `The folder ${quoteName(workingDirectory)}, in which this chat works, was gone when this message came. The user may have moved or renamed it, or its disk may not be connected: tell them so, and ask where it is. Do not make it or its files anew. New files go into ${quoteName(getSessionPath(workspace.rootPath, id))} until a message comes without this note: then the folder is there again, or the user has chosen another.`;
  return { contextBlocks: [createOstralContextBlock('folder_missing', text)] };
}
