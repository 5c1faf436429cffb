/*
 * Edits a new or an existing automation, with the form held here and the field sections reporting
 * patches through onChange. A patch of the prompt is also written to the session store as a draft,
 * which outlasts the mounted form and takes precedence over the stored prompt at the next opening.
 * When the automation changes meanwhile, the form is merged with it. Saving and cancelling both go
 * through end, which empties the draft before it closes.
 */
import type { Automation } from '@ostral/core/automations/automation';
import type { CreateAutomationInput } from '@ostral/core/automations/automation-input';
import { useState } from 'react';
import { useSessionStore } from '../../stores/session/session-state';
import { sessionStore } from '../../stores/session/session-store';
import { useAsyncAction } from '../../telemetry/use-async-action';
import { Button } from '../../ui/button';
import { Dialog, DialogFooter, DialogHeader, DialogPanel, DialogTitle } from '../../ui/dialog';
import type { AutomationCreateDefaults } from '../create-request';
import {
  type AutomationFormState,
  buildAutomationInput,
  followAutomation,
  initialFormState,
} from './automation-form';
import { AutomationBasicsFields } from './basics-fields';
import { AutomationRunSettings } from './run-settings';
import { ScheduleFields } from './schedule-fields';

interface AutomationEditorDialogProps {
  workspaceId: string;
  /** As it is now. Absent for a new one. */
  automation?: Automation;
  /**
   * Prefills the name and the prompt. A dialog opened with these neither reads nor writes a draft.
   */
  defaults?: AutomationCreateDefaults;
  usedIcons: readonly string[];
  /** When it rejects, the dialog stays open with all that was entered. */
  onSubmit: (input: CreateAutomationInput) => Promise<void>;
  /**
   * Also called when the dialog is dismissed, which keeps the draft, unlike Cancel.
   */
  onClose: () => void;
}

const draftOf = (draftId: string) => useSessionStore.getState().drafts.get(draftId)?.input ?? '';

/**
 * Mounted anew for each opening, so that it always starts from a fresh form. Only what is typed into the prompt is a draft
 * like a chat's, until it is saved or cancelled.
 */
export function AutomationEditorDialog({
  workspaceId,
  automation,
  defaults,
  usedIcons,
  onSubmit,
  onClose,
}: AutomationEditorDialogProps) {
  const ownId = automation ? `automation:${workspaceId}:${automation.id}` : `new-automation:${workspaceId}`;
  // Without an id, an unfinished draft cannot replace the requested prompt, nor can the request
  // overwrite that draft.
  const draftId = defaults ? undefined : ownId;
  const [form, setForm] = useState(() => {
    const initial = { ...initialFormState(automation, usedIcons), ...defaults };
    // An empty draft counts as none, so a prompt that was cleared and left that way opens with its
    // initial text again.
    return { ...initial, prompt: (draftId && draftOf(draftId)) || initial.prompt };
  });
  // Decided once, from the form's first state, so typing during this opening does not bring up the
  // note.
  const [isContinued] = useState(automation !== undefined && form.prompt !== automation.prompt);

  const [followed, setFollowed] = useState(automation);
  // Setting state during the render makes React start over with the merged form before it draws
  // the old one. Unless followed moves along, the condition would hold in each render and loop. It
  // is also the baseline that tells the user's entries from stored values.
  if (automation && followed && automation !== followed) {
    setFollowed(automation);
    setForm(followAutomation(form, followed, automation));
  }

  function onChange(patch: Partial<AutomationFormState>): void {
    setForm((current) => ({ ...current, ...patch }));
    // Compared with undefined because an emptied prompt has to reach the draft too.
    if (patch.prompt !== undefined) keepDraft(patch.prompt);
  }

  function keepDraft(prompt: string): void {
    if (draftId) sessionStore.setInput(draftId, prompt);
  }

  function end(): void {
    keepDraft('');
    onClose();
  }

  const submit = useAsyncAction(async () => {
    // A rejection skips end, so the draft survives a failed save as well.
    await onSubmit(buildAutomationInput(form));
    end();
  });
  const canSubmit = !submit.pending && form.name.trim() !== '' && form.prompt.trim() !== '';
  const submitLabel = automation ? 'Save changes' : 'Create';

  return (
    <Dialog open onOpenChange={onClose}>
      <DialogPanel className="max-h-[85vh] max-w-125 overflow-hidden" aria-describedby={undefined}>
        <DialogHeader>
          <DialogTitle>{automation ? 'Edit automation' : 'New automation'}</DialogTitle>
        </DialogHeader>
        <div className="-mx-5 flex min-h-0 flex-col gap-4 overflow-y-auto px-5 pb-1 *:shrink-0">
          <AutomationBasicsFields form={form} onChange={onChange} />
          {isContinued && (
            <p className="-mt-2 text-muted-foreground text-xs">
              You changed this prompt earlier, and have not saved it yet.
            </p>
          )}
          <ScheduleFields form={form} onChange={onChange} />
          <AutomationRunSettings
            workspaceId={workspaceId}
            showStatus={automation !== undefined}
            form={form}
            onChange={onChange}
          />
        </div>
        <DialogFooter>
          <Button variant="outline" onClick={end}>
            Cancel
          </Button>
          <Button disabled={!canSubmit} onClick={() => void submit.trigger()}>
            {submit.pending ? 'Saving...' : submitLabel}
          </Button>
        </DialogFooter>
      </DialogPanel>
    </Dialog>
  );
}
