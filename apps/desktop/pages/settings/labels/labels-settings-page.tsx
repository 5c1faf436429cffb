/*
 * Lists the session labels in their order and lets the user sort, create, rename and delete them
 * or change their icons. Reads and writes go through useLabelEditing, and the page itself keeps
 * only what its two dialogs need. Sorting and icon changes are sent directly, while names pass
 * through a dialog and deletion through a confirmation.
 */
import type { LabelConfig } from '@ostral/core/labels/label-config';
import { Plus, Tag } from 'lucide-react';
import { useState } from 'react';
import { useAsyncAction } from '../../telemetry/use-async-action';
import { Button } from '../../ui/button';
import { ConfirmDialog } from '../../ui/confirm-dialog';
import { EmptyMessage } from '../../ui/empty-state';
import { ErrorState } from '../../ui/error-state';
import { RenameDialog } from '../../ui/rename-dialog';
import { SettingsCard, SettingsSection } from '../../ui/settings/settings-section';
import { SortableList } from '../../ui/sortable-list';
import { SettingsPageFrame } from '../settings-page-frame';
import { LabelSettingsRow } from './label-settings-row';
import { useLabelEditing } from './use-label-editing';

interface NameDialog {
  open: boolean;
  name: string;
  /** The label being renamed; none for a new one. */
  label?: LabelConfig;
}

export function LabelsSettingsPage() {
  const { labels, loaded, error, refetch, ...edit } = useLabelEditing();
  // Opening sets the whole object anew. That is how "New label" after a rename drops the earlier
  // label, so that the submit creates one and does not rename the old one.
  const [dialog, setDialog] = useState<NameDialog>({ open: false, name: '' });
  // Doubles as the open flag of the confirmation: a label means open, undefined means closed.
  const [doomed, setDoomed] = useState<LabelConfig>();
  // Only the flag changes. Clearing the label as well would switch the title from "Rename label"
  // to "New label" if the dialog is still visible while it closes.
  const closeDialog = () => setDialog((current) => ({ ...current, open: false }));

  const submit = useAsyncAction(async () => {
    const name = dialog.name.trim();
    const { label } = dialog;
    // A name that is the same after trimming closes the dialog without a request, as when "Work"
    // becomes "Work ". A new label has no old name to match, so it goes on to create. If the
    // request does not succeed, the dialog stays open with the typed name.
    if (name === label?.name || (await (label ? edit.rename(label, name) : edit.create(name)))) closeDialog();
  });

  const remove = useAsyncAction(async () => {
    // The label is let go only after a successful removal; otherwise the confirmation stays open
    // for another try.
    if (doomed && (await edit.remove(doomed))) setDoomed(undefined);
  });

  // Takes the place of the list only when there are no labels. If an error occurs while labels are
  // at hand, the list stays and this card is not shown.
  const emptyCard = error ? (
    <ErrorState
      className="py-10"
      title="Could not load labels"
      description={error.message}
      onRetry={() => void refetch()}
    />
  ) : (
    <EmptyMessage
      className="py-10"
      icon={<Tag />}
      title="No session labels yet."
      description='Click "New label" above to create one, or let the agent create session labels for you.'
    />
  );

  return (
    <SettingsPageFrame title="Labels" loading={!loaded}>
      <SettingsSection
        title="Session labels"
        description="Assign labels to sessions to keep related chats grouped."
        action={
          <Button variant="outline" size="sm" onClick={() => setDialog({ open: true, name: '' })}>
            <Plus />
            New label
          </Button>
        }
      >
        <SettingsCard>
          {labels.length === 0 ? (
            emptyCard
          ) : (
            <SortableList
              className="p-1"
              draggedClassName="opacity-50"
              items={labels}
              onReorder={(order) => void edit.reorder(order)}
              renderItem={(label) => (
                <LabelSettingsRow
                  label={label}
                  onIconChange={(icon) => void edit.changeIcon(label, icon)}
                  onRename={() => setDialog({ open: true, name: label.name, label })}
                  onDelete={() => setDoomed(label)}
                />
              )}
            />
          )}
        </SettingsCard>
      </SettingsSection>
      <ConfirmDialog
        open={doomed !== undefined}
        onOpenChange={() => setDoomed(undefined)}
        title="Delete label"
        description={`Delete “${doomed?.name}”? It is taken off every chat and automation that has it. The chats and automations stay.`}
        confirmLabel="Delete"
        destructive
        pending={remove.pending}
        onConfirm={() => void remove.trigger()}
      />
      <RenameDialog
        open={dialog.open}
        title={dialog.label ? 'Rename label' : 'New label'}
        placeholder="Label name..."
        value={dialog.name}
        submitting={submit.pending}
        onOpenChange={closeDialog}
        onValueChange={(name) => setDialog({ ...dialog, name })}
        onSubmit={() => void submit.trigger()}
      />
    </SettingsPageFrame>
  );
}
