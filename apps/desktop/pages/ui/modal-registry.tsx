import { createContext, type ReactNode, useContext, useEffect, useId, useState } from 'react';
import { recordFocusTrail } from './focus-trail';
import { useLatest } from './use-latest';

/** Knows which dialogs are open, so that a request to close the window closes a dialog first. */
class ModalRegistry {
  readonly #entries = new Map<string, { priority: number; close: () => void }>();

  registerModal(id: string, close: () => void, priority = 0): () => void {
    this.#entries.set(id, { priority, close });
    return () => void this.#entries.delete(id);
  }

  /** Closes the dialog of the highest priority; among equals, the one opened last. */
  closeTopModal(): boolean {
    const top = [...this.#entries.values()].sort((a, b) => a.priority - b.priority).at(-1);
    top?.close();
    return top !== undefined;
  }
}

const ModalRegistryContext = createContext<ModalRegistry | null>(null);

export function ModalRegistryProvider({ children }: { children: ReactNode }) {
  const [registry] = useState(() => new ModalRegistry());
  useEffect(recordFocusTrail, []);
  return <ModalRegistryContext value={registry}>{children}</ModalRegistryContext>;
}

export function useModalRegistry(): ModalRegistry {
  const registry = useContext(ModalRegistryContext);
  if (!registry) throw new Error('useModalRegistry must be used within a ModalRegistryProvider');
  return registry;
}

/** The kit's `Dialog` calls this itself. It does nothing on a page without a registry. */
export function useRegisterModal(isOpen: boolean, onClose: () => void, priority = 0): void {
  const registry = useContext(ModalRegistryContext);
  const id = useId();
  const latestClose = useLatest(onClose);
  useEffect(() => {
    if (isOpen) return registry?.registerModal(`modal-${id}`, () => latestClose.current(), priority);
  }, [registry, id, isOpen, priority, latestClose]);
}
