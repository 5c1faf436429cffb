import { Trash2 } from 'lucide-react';
import { useState } from 'react';
import { useMenuPrimitives } from './menu-primitives';

interface TwoStepDeleteItemProps {
  label?: string;
  disabled?: boolean;
  onDelete: () => void;
}

/** Has to be chosen twice. Closing its menu unmounts it, and so disarms it. */
export function TwoStepDeleteItem({ label = 'Delete', disabled, onDelete }: TwoStepDeleteItemProps) {
  const { MenuItem, Separator } = useMenuPrimitives();
  const [armed, setArmed] = useState(false);
  return (
    <>
      <Separator />
      <MenuItem
        variant="destructive"
        disabled={disabled}
        onSelect={(event) => {
          if (armed) return onDelete();
          event.preventDefault();
          setArmed(true);
        }}
      >
        <Trash2 />
        {armed ? 'Confirm delete?' : label}
      </MenuItem>
    </>
  );
}
