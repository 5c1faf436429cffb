import { Trash2 } from 'lucide-react';
import { useMenuPrimitives } from './menu-primitives';
import { useTwoSteps } from './use-two-steps';

export function TwoStepDeleteItem({ label = 'Delete', onDelete }: { label?: string; onDelete: () => void }) {
  const { MenuItem, Separator } = useMenuPrimitives();
  const { armed, onSelect } = useTwoSteps(onDelete);
  return (
    <>
      <Separator />
      <MenuItem variant="destructive" onSelect={onSelect}>
        <Trash2 />
        {armed ? 'Confirm delete?' : label}
      </MenuItem>
    </>
  );
}
