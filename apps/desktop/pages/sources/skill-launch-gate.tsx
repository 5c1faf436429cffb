/*
 * Holds back a connect until the user has confirmed the privacy dialog, and shows the dialog for a
 * failed precondition found in the session store. A caller hands over its work as `proceed`; the
 * provider either runs it at once or keeps it in state until the dialog is answered.
 */
import { createContext, type ReactNode, useContext, useState } from 'react';
import { useDataStore } from '../stores/data/data-state';
import { useSessionStore } from '../stores/session/session-state';
import { ConnectPrivacyDialog } from './gate/connect-privacy-dialog';
import { PreconditionGateDialog } from './gate/precondition-gate-dialog';

interface SkillLaunchGate {
  /** Runs `proceed` at once, or when the user has confirmed; never if they decline. */
  gateConnect(slug: string, proceed: () => void): void;
}

/**
 * With no provider above, every request goes through at once.
 */
const GateContext = createContext<SkillLaunchGate>({ gateConnect: (_slug, proceed) => proceed() });

export const useSkillLaunchGate = () => useContext(GateContext);

/** The privacy promise is made once: to someone who has no app connected yet. */
const needsPrivacyDialog = () => !useDataStore.getState().integrations.some((app) => app.connectedAccounts);

export function SkillLaunchGateProvider({ children }: { children: ReactNode }) {
  const [asking, setAsking] = useState<{ slug: string; proceed(): void } | null>(null);
  // Kept in state without a setter, so that consumers get the same object on every render. It
  // reads the store at each call and cannot go stale.
  const [gate] = useState<SkillLaunchGate>({
    gateConnect: (slug, proceed) => (needsPrivacyDialog() ? setAsking({ slug, proceed }) : proceed()),
  });
  const failure = useSessionStore((state) => state.preconditionFailure);
  return (
    <GateContext value={gate}>
      {children}
      {asking && (
        <ConnectPrivacyDialog
          slug={asking.slug}
          onDismiss={() => setAsking(null)}
          onConfirm={() => {
            setAsking(null);
            asking.proceed();
          }}
        />
      )}
      {failure && <PreconditionGateDialog key={failure.id} failure={failure} />}
    </GateContext>
  );
}
