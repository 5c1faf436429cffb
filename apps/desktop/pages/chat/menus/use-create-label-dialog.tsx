import { useRef, useState } from 'react';
import { resource } from '../../bridge-client/requests';
import { appToast } from '../../ui/app-toast';
import { RenameDialog } from '../../ui/rename-dialog';

const DEFAULT_NAME_WORDS = 3;

interface CreateLabelOptions {
  workspaceId: string | null;
  onLabelChange: (sessionId: string, labelId: string) => void;
}

/** Creates a label and puts a session under it. Draw `createLabelDialog` outside the menu that opens it. */
export function useCreateLabelDialog({ workspaceId, onLabelChange }: CreateLabelOptions) {
  const [sessionId, setSessionId] = useState<string | null>(null);
  const [text, setText] = useState('');
  const [submitting, setSubmitting] = useState(false);
  // State would let a second Enter through before the next render.
  const inFlight = useRef(false);

  function openCreateLabelDialog(targetId: string, sessionTitle: string): void {
    if (inFlight.current) return;
    setText(sessionTitle.trim().split(/\s+/, DEFAULT_NAME_WORDS).join(' '));
    // The menu that asked closes first.
    requestAnimationFrame(() => setSessionId(targetId));
  }

  async function submit(): Promise<void> {
    const name = text.trim();
    if (!workspaceId || !sessionId || !name || inFlight.current) return;
    inFlight.current = true;
    setSubmitting(true);
    try {
      const label = await resource('labels', 'create', { workspaceId, input: { name } });
      appToast(`Created "${label.name}" label`);
      // Last, since it can offer an Undo.
      onLabelChange(sessionId, label.id);
      setSessionId(null);
    } catch {
      appToast.error(`Failed to create "${name}" label`);
    } finally {
      inFlight.current = false;
      setSubmitting(false);
    }
  }

  const createLabelDialog = (
    <RenameDialog
      open={sessionId !== null}
      onOpenChange={(open) => open || inFlight.current || setSessionId(null)}
      title="Create Label"
      placeholder="Enter a label name..."
      value={text}
      onValueChange={setText}
      onSubmit={submit}
      submitting={submitting}
    />
  );
  return { openCreateLabelDialog, createLabelDialog };
}
