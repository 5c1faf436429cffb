import { Trash2 } from 'lucide-react';
import { useState } from 'react';
import { useMenuPrimitives } from './menu-primitives';

/** Has to be chosen twice. Closing its menu unmounts it, and so disarms it. */
export function TwoStepDeleteItem({ label = 'Delete', onDelete }: { label?: string; onDelete: () => void }) {
  const { MenuItem, Separator } = useMenuPrimitives();
  const [armed, setArmed] = useState(false);
  return (
    <>
      <Separator />
      <MenuItem
        variant="destructive"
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
