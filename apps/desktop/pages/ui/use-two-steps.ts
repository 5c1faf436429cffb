import { useState } from 'react';

/** For a menu item that has to be chosen twice. Closing its menu unmounts it, and so disarms it. */
export function useTwoSteps(onConfirm: () => void) {
  const [armed, setArmed] = useState(false);

  function onSelect(event: Event): void {
    if (!armed) event.preventDefault();
    else onConfirm();
    setArmed(true);
  }

  return { armed, onSelect };
}
