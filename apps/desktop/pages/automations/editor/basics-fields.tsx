/*
 * Renders the icon, name and prompt inputs of an automation form. The values come from the `form`
 * prop, and each edit goes out through `onChange` as a patch that holds just the changed field, so
 * no draft of them is kept here. The one piece of local state is whether the icon picker is open.
 */
import { useId, useState } from 'react';
import { Button } from '../../ui/button';
import { IconPickerPanel } from '../../ui/icons/icon-picker';
import { Label } from '../../ui/label';
import { Popover, PopoverTrigger } from '../../ui/popover';
import { TextArea } from '../../ui/text-area';
import { TextInput } from '../../ui/text-input';
import { AutomationIcon } from '../automation-icon';
import type { FormSectionProps } from './automation-form';

export function AutomationBasicsFields({ form, onChange }: FormSectionProps) {
  // The labels point to their inputs by these generated ids, which stay unique even when the
  // component is mounted more than once on a page.
  const nameId = useId();
  const promptId = useId();
  const [pickerOpen, setPickerOpen] = useState(false);

  // The popover is controlled by `pickerOpen`, so a pick has to close it explicitly after the icon
  // has been handed to the form.
  function pickIcon(icon: string) {
    onChange({ icon });
    setPickerOpen(false);
  }

  return (
    <>
      <div className="flex flex-col gap-1.5">
        <Label htmlFor={nameId}>Name</Label>
        <div className="flex gap-2">
          <Popover modal open={pickerOpen} onOpenChange={setPickerOpen}>
            <PopoverTrigger asChild>
              <Button variant="outline" size="icon" aria-label="Choose icon" className="size-9 shrink-0">
                <AutomationIcon icon={form.icon} className="size-4" />
              </Button>
            </PopoverTrigger>
            <IconPickerPanel selected={form.icon} onSelect={pickIcon} />
          </Popover>
          <TextInput
            autoFocus
            id={nameId}
            placeholder="e.g. Daily standup prep"
            value={form.name}
            onChange={(event) => onChange({ name: event.target.value })}
          />
        </div>
      </div>
      <div className="flex flex-col gap-1.5">
        <Label htmlFor={promptId}>Prompt</Label>
        <TextArea
          id={promptId}
          rows={4}
          className="max-h-48 min-h-24 resize-none overflow-y-auto"
          placeholder="What should the agent do on each run? Name a workflow with /its-name."
          value={form.prompt}
          onChange={(event) => onChange({ prompt: event.target.value })}
        />
      </div>
    </>
  );
}
