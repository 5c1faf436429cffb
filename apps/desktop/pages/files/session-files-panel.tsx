import { FilesPanelView } from './files-panel-view';
import { useChatFiles } from './use-chat-files';

export function SessionFilesPanel({ workspaceId, sessionId }: { workspaceId: string; sessionId: string }) {
  return <FilesPanelView variant="embedded" {...useChatFiles(workspaceId, sessionId)} />;
}
