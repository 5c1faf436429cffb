import { useState } from 'react';
import { sessionStore } from '../../stores/session/session-store';
import { RenameDialog } from '../../ui/rename-dialog';

/** Draw `renameDialog` outside the menu that calls `handleRename`. */
export function useSessionRename({ sessionId, displayTitle }: { sessionId: string; displayTitle: string }) {
  // The page outlives a switch of session, so the dialog remembers which one it was opened for.
  const [renamedId, setRenamedId] = useState<string | null>(null);
  const [name, setName] = useState('');

  function handleRename(): void {
    setName(displayTitle);
    setRenamedId(sessionId);
  }

  function submit(): void {
    if (name.trim() !== displayTitle) sessionStore.rename(sessionId, name.trim());
    setRenamedId(null);
  }

  const renameDialog = (
    <RenameDialog
      open={renamedId === sessionId}
      onOpenChange={(open) => open || setRenamedId(null)}
      title="Rename Session"
      placeholder="Enter session name..."
      value={name}
      onValueChange={setName}
      onSubmit={submit}
    />
  );
  return { handleRename, renameDialog };
}
