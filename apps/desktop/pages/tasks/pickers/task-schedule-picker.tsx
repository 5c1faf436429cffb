/*
 * Offers the schedule presets and a choice that clears the time, in a popover opened by the child
 * button. A choice travels up as a time or null, and the popover then closes.
 */
import { type ReactNode, useState } from 'react';
import { Button } from '../../ui/button';
import { Popover, PopoverPanel, PopoverTrigger } from '../../ui/popover';
import { schedulePresets } from '../model/task-dates';

interface ScheduleChoice {
  /** Receives a preset's time, or null for the clear choice. */
  onChange: (time: number | null) => unknown;
  clearLabel?: string;
}

function ScheduleChoices({ onChange, clearLabel = 'Later' }: ScheduleChoice) {
  // Built at each render, so the presets are asked for anew. Labels serve as keys, so clearLabel
  // must differ from the preset labels.
  const choices = [...schedulePresets(), { label: clearLabel, time: null }];
  return choices.map(({ label, time }) => (
    <Button
      key={label}
      variant="ghost"
      size="sm"
      className="justify-start font-normal"
      onClick={() => onChange(time)}
    >
      {label}
    </Button>
  ));
}

/** Its child is the button that opens it. */
export function TaskSchedulePicker({
  onChange,
  clearLabel,
  children,
}: ScheduleChoice & { children: ReactNode }) {
  const [open, setOpen] = useState(false);
  return (
    <Popover open={open} onOpenChange={setOpen}>
      <PopoverTrigger asChild>{children}</PopoverTrigger>
      <PopoverPanel align="start" aria-label="Schedule" className="flex w-auto min-w-32 flex-col p-1">
        <ScheduleChoices
          clearLabel={clearLabel}
          onChange={(time) => {
            // Not awaited: the popover closes at once, even if onChange returns a promise.
            onChange(time);
            setOpen(false);
          }}
        />
      </PopoverPanel>
    </Popover>
  );
}
