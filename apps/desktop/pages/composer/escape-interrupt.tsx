/*
 * Keeps one flag, whether the Escape hint is on screen, and shares it through a context. A first
 * press raises it for two seconds; a press within that time lowers it and reports true, so acting
 * on the second press is left to the caller.
 */
import { createContext, type ReactNode, useContext, useEffect, useMemo, useState } from 'react';

const HINT_MS = 2000;

interface EscapeInterrupt {
  showEscapeOverlay: boolean;
  /** Shows the hint at a first Escape; true when this press is the second. */
  handleEscapePress: () => boolean;
  dismissOverlay: () => void;
}

const EscapeInterruptContext = createContext<EscapeInterrupt | null>(null);

export function EscapeInterruptProvider({ children }: { children: ReactNode }) {
  const [isShown, setShown] = useState(false);

  useEffect(() => {
    if (!isShown) return;
    const timer = setTimeout(() => setShown(false), HINT_MS);
    return () => clearTimeout(timer);
  }, [isShown]);

  const value = useMemo(
    () => ({
      showEscapeOverlay: isShown,
      handleEscapePress: () => {
        // Both lines read the flag of this render, so the value must be rebuilt when it changes,
        // or a second press would count as a first.
        setShown(!isShown);
        return isShown;
      },
      dismissOverlay: () => setShown(false),
    }),
    [isShown],
  );
  return <EscapeInterruptContext value={value}>{children}</EscapeInterruptContext>;
}

export function useEscapeInterrupt(): EscapeInterrupt {
  const value = useContext(EscapeInterruptContext);
  if (!value) throw new Error('useEscapeInterrupt must be used within an EscapeInterruptProvider');
  return value;
}
