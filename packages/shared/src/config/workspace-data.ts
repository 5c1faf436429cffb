import { mkdirSync } from 'node:fs';
import { join } from 'node:path';
import { atomicWriteJsonSync } from '../files/atomic-write';
import { reportError } from '../logging/error-reporter';
import { mainLog } from '../logging/logger';
import { isPlainPathSegment } from '../paths/path-segment';
import { getWorkspacePath } from '../workspaces/workspace-paths';
import { readSettingsFile } from './settings-file';

interface SavedMessage {
  toolName?: string;
  toolInput?: unknown;
  [member: string]: unknown;
}

/** Empty once it has been cleared. */
interface WorkspaceConversation {
  messages?: SavedMessage[];
  tokenUsage?: unknown;
  savedAt?: number;
}

/** The id comes from the backend, so it is checked before it names a folder. */
export function getWorkspaceDataPath(workspaceId: string): string {
  if (!isPlainPathSegment(workspaceId)) throw new Error(`Invalid workspace id: ${workspaceId}`);
  return getWorkspacePath(workspaceId);
}

function getConversationPath(workspaceId: string): string {
  return join(getWorkspaceDataPath(workspaceId), 'conversation.json');
}

function withSerializableInput(message: SavedMessage): SavedMessage {
  try {
    JSON.stringify(message.toolInput);
    return message;
  } catch (error) {
    reportError(error, {
      'error.type': 'conversation_save_cyclic_tool_input',
      'tool.name': message.toolName ?? 'unknown',
    });
    return { ...message, toolInput: { error: '[non-serializable input]' } };
  }
}

/** Throws only when the data folder cannot be made; a failed save is reported. */
export function saveWorkspaceConversation(
  workspaceId: string,
  messages: SavedMessage[],
  tokenUsage: unknown,
): void {
  mkdirSync(getWorkspaceDataPath(workspaceId), { recursive: true });
  const trySave = (saved: SavedMessage[], errorType: string): boolean => {
    try {
      atomicWriteJsonSync(
        getConversationPath(workspaceId),
        { messages: saved, tokenUsage, savedAt: Date.now() },
        { trailingNewline: false },
      );
      return true;
    } catch (error) {
      reportError(error, { 'error.type': errorType });
      return false;
    }
  };

  if (trySave(messages, 'conversation_save_cyclic_structure')) return;
  if (trySave(messages.map(withSerializableInput), 'conversation_save_sanitized_failed')) {
    mainLog.error('[storage] Saved sanitized workspace conversation successfully');
  }
}

export function loadWorkspaceConversation(workspaceId: string): WorkspaceConversation | null {
  return readSettingsFile(getConversationPath(workspaceId));
}
