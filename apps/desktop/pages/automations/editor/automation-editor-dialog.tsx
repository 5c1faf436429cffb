import type { Automation } from '@ostral/core/automations/automation';
import type { CreateAutomationInput } from '@ostral/core/automations/automation-input';
import { useState } from 'react';
import { useAsyncAction } from '../../telemetry/use-async-action';
import { Button } from '../../ui/button';
import { Dialog, DialogFooter, DialogHeader, DialogPanel, DialogTitle } from '../../ui/dialog';
import type { AutomationCreateDefaults } from '../create-request';
import { type AutomationFormState, buildAutomationInput, initialFormState } from './automation-form';
import { AutomationBasicsFields } from './basics-fields';
import { AutomationRunSettings } from './run-settings';
import { ScheduleFields } from './schedule-fields';

interface AutomationEditorDialogProps {
  workspaceId: string;
  /** Absent for a new one. */
  automation?: Automation;
  defaults?: AutomationCreateDefaults;
  usedIcons: readonly string[];
  /** When it rejects, the dialog stays open with all that was entered. */
  onSubmit: (input: CreateAutomationInput) => Promise<void>;
  onClose: () => void;
}

/** Mounted anew for each opening, so that it always starts from a fresh form. */
export function AutomationEditorDialog({
  workspaceId,
  automation,
  defaults,
  usedIcons,
  onSubmit,
  onClose,
}: AutomationEditorDialogProps) {
  const [form, setForm] = useState(() => ({ ...initialFormState(automation, usedIcons), ...defaults }));
  const onChange = (patch: Partial<AutomationFormState>) => setForm((current) => ({ ...current, ...patch }));
  const submit = useAsyncAction(async () => {
    await onSubmit(buildAutomationInput(form));
    onClose();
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
          <ScheduleFields form={form} onChange={onChange} />
          <AutomationRunSettings
            workspaceId={workspaceId}
            showStatus={automation !== undefined}
            form={form}
            onChange={onChange}
          />
        </div>
        <DialogFooter>
          <Button variant="outline" onClick={() => onClose()}>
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
