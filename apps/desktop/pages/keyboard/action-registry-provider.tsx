/*
 * Gives a window one action registry and connects it to the keyboard and to React components. The
 * provider creates the registry once and listens for keys as long as it is mounted. Components
 * below it reach the registry through context, to add handlers or to call its methods.
 */
import { createContext, type ReactNode, useContext, useEffect, useState } from 'react';
import { useLatest } from '../ui/use-latest';
import { ActionRegistry } from './action-registry';
import type { ActionId } from './keyboard-actions';

const ActionRegistryContext = createContext<ActionRegistry | null>(null);

export function ActionRegistryProvider({ children }: { children: ReactNode }) {
  const [registry] = useState(() => new ActionRegistry());
  useEffect(() => {
    // The capture phase lets a hotkey act before the focused element's own key handlers see it.
    window.addEventListener('keydown', registry.handleKeyDown, true);
    return () => window.removeEventListener('keydown', registry.handleKeyDown, true);
  }, [registry]);
  return <ActionRegistryContext value={registry}>{children}</ActionRegistryContext>;
}

export function useActionRegistry(): ActionRegistry {
  const registry = useContext(ActionRegistryContext);
  if (!registry) throw new Error('useActionRegistry must be used within ActionRegistryProvider');
  return registry;
}

/** Offers a handler while the component is mounted. Whether there is an `enabled` test is decided at mount. */
export function useRegisterAction(
  actionId: ActionId,
  handler: () => void,
  options?: { enabled?: () => boolean },
): void {
  const { register } = useActionRegistry();
  const latest = useLatest({ handler, enabled: options?.enabled });
  useEffect(
    () =>
      register({
        actionId,
        // Looks the handler up at call time, so a render with new closures needs no new
        // registration.
        handler: () => latest.current.handler(),
        enabled: latest.current.enabled && (() => latest.current.enabled?.() ?? false),
      }),
    [register, actionId, latest],
  );
}
