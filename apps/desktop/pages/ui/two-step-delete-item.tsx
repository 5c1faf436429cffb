/*
 * A delete entry with a separator above it, for whichever kind of menu supplies the primitives,
 * that acts only when chosen twice.
 */
import { Trash2 } from 'lucide-react';
import { useMenuPrimitives } from './menu-primitives';
import { useTwoSteps } from './use-two-steps';

interface TwoStepDeleteItemProps {
  label?: string;
  /** What else is affected, for the second step. */
  note?: string;
  onDelete: () => void;
}

export function TwoStepDeleteItem({ label = 'Delete', note, onDelete }: TwoStepDeleteItemProps) {
  const { MenuItem, Separator } = useMenuPrimitives();
  // The first choice prevents the event's default and arms the item, which swaps the label for the
  // question and the note; the second calls onDelete.
  const { armed, onSelect } = useTwoSteps(onDelete);
  return (
    <>
      <Separator />
      <MenuItem variant="destructive" onSelect={onSelect}>
        <Trash2 />
        <span className="max-w-52">
          {armed ? 'Confirm delete?' : label}
          {armed && note && <span className="wrap-anywhere block whitespace-normal text-xs"> {note}</span>}
        </span>
      </MenuItem>
    </>
  );
}
