/*
 * Loads the files of one chat and shows them in the panel's embedded form.
 */
import { FilesPanelView } from './files-panel-view';
import { useSessionFiles } from './use-session-files';

export function SessionFilesPanel({ workspaceId, sessionId }: { workspaceId: string; sessionId: string }) {
  return <FilesPanelView variant="embedded" {...useSessionFiles(workspaceId, sessionId)} />;
}
