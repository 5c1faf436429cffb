/*
 * Lets the user pick the label that an automation applies, or create one without leaving the form.
 * The select mixes label ids with two reserved values, and `choose` tells them apart: one clears
 * the label, the other opens the naming dialog, and a real id goes to the parent as it is.
 * Submitting the dialog creates the label, reloads the list and then selects the new id.
 */
import { Plus } from 'lucide-react';
import { useState } from 'react';
import { resource } from '../../bridge-client/requests';
import { useLabels } from '../../stores/data/data-hooks';
import { useAsyncAction } from '../../telemetry/use-async-action';
import { appToast } from '../../ui/app-toast';
import { NamedIcon } from '../../ui/icons/named-icon';
import { MENU_SEPARATOR } from '../../ui/menu-style';
import { RenameDialog } from '../../ui/rename-dialog';
import { Select, SelectContent, SelectItem, SelectTrigger, SelectValue } from '../../ui/select';

// No label id holds a colon.
const NONE = ':none';
const CREATE = ':create';
const ENTRY = 'flex items-center gap-2 [&>svg]:size-3.5 [&>svg]:shrink-0 [&>svg]:text-muted-foreground';

interface AutomationLabelSelectProps {
  workspaceId: string;
  labelId: string | null;
  /** What a new label is called until the user types something else. */
  suggestedName: string;
  onLabelIdChange: (labelId: string | null) => void;
}

export function AutomationLabelSelect({
  workspaceId,
  labelId,
  suggestedName,
  onLabelIdChange,
}: AutomationLabelSelectProps) {
  const { labels, refresh } = useLabels();
  const [creating, setCreating] = useState(false);
  const [newName, setNewName] = useState('');

  const create = useAsyncAction(async () => {
    const name = newName.trim();
    try {
      const label = await resource('labels', 'create', { workspaceId, input: { name } });
      // The list is reloaded before the id is handed up, because the select looks `labelId` up in
      // `labels` and shows None for an id that it does not find.
      await refresh();
      onLabelIdChange(label.id);
      // Reached on success alone. After a failure the dialog stays open with its text, so the user
      // can try again.
      setNewName('');
      setCreating(false);
    } catch {
      appToast.error(`Failed to create "${name}"`);
    }
  });

  function choose(value: string) {
    // The create entry does not touch the current label, so cancelling the dialog leaves the
    // choice as it was.
    if (value !== CREATE) return onLabelIdChange(value === NONE ? null : value);
    // A name left over from a cancelled or failed attempt wins over the suggestion, unless it is
    // blank.
    if (!newName.trim()) setNewName(suggestedName);
    setCreating(true);
  }

  return (
    <>
      <Select value={labels.find(({ id }) => id === labelId)?.id ?? NONE} onValueChange={choose}>
        <SelectTrigger aria-label="Apply label" className="h-8 w-42">
          <SelectValue />
        </SelectTrigger>
        <SelectContent>
          <SelectItem value={NONE}>None</SelectItem>
          {labels.length > 0 && <div aria-hidden className={MENU_SEPARATOR} />}
          {labels.map(({ id, name, icon }) => (
            <SelectItem key={id} value={id}>
              <span className={ENTRY}>
                <NamedIcon name={icon} />
                <span className="truncate">{name}</span>
              </span>
            </SelectItem>
          ))}
          <div aria-hidden className={MENU_SEPARATOR} />
          <SelectItem value={CREATE}>
            <span className={ENTRY}>
              <Plus />
              New label…
            </span>
          </SelectItem>
        </SelectContent>
      </Select>
      <RenameDialog
        title="New label"
        placeholder="Label name..."
        open={creating}
        onOpenChange={setCreating}
        value={newName}
        onValueChange={setNewName}
        submitting={create.pending}
        onSubmit={create.trigger}
      />
    </>
  );
}
