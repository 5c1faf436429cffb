/*
 * Explains why a workflow's message is held back and offers the ways to go on. It lists the
 * missing capabilities first and then the missing apps, each with a button to fix it. The
 * held-send hook owns rechecking, overriding and dismissing, while the connect hook tracks running
 * connections. If only apps were missing, the message goes out by itself when the last one is
 * connected, with no further click.
 */
import { rpcResponse } from '../../bridge-client/requests';
import { navigate } from '../../routes/navigation';
import { useIntegrations } from '../../stores/data/data-hooks';
import type { PreconditionFailure } from '../../stores/session/session-state';
import { useActiveWorkspaceId } from '../../stores/workspace/workspace-state';
import { Button } from '../../ui/button';
import {
  Dialog,
  DialogDescription,
  DialogFooter,
  DialogHeader,
  DialogPanel,
  DialogTitle,
} from '../../ui/dialog';
import { expiredAccount } from '../expired-account';
import { useConnectAttempts } from '../use-connect-attempts';
import { CapabilityRow, MissingAppRow } from './requirement-rows';
import { useHeldSend } from './use-held-send';

/**
 * The texts mirror the footer: a missing capability blocks the run, whereas missing apps can be
 * overridden.
 */
const TEXTS = {
  capabilities: {
    title: 'Grant access to run this',
    description:
      "This workflow needs macOS access Ostral can't grant for you. Turn it on in System Settings, then recheck. It won't run without it.",
  },
  apps: {
    title: 'Connect required apps',
    description:
      'This workflow needs the following apps connected. Connect them now, or run anyway; tools that depend on disconnected apps will fail silently.',
  },
};

export function PreconditionGateDialog({ failure }: { failure: PreconditionFailure }) {
  // The loaded and error values are needed to tell an app that the catalog lacks from a catalog
  // that has not arrived.
  const { data: integrations, loaded, error } = useIntegrations();
  const { connecting, connect } = useConnectAttempts(
    useActiveWorkspaceId(),
    'Failed to connect integration from gate',
  );
  // The missing apps follow the live integrations, so a row disappears once its app is connected.
  // The capabilities are read from the failure and stay listed until it is resolved.
  const { missingApps, checking, recheck, runAnyway, dismiss } = useHeldSend(failure);
  // One missing capability decides the whole dialog. With one capability and two apps missing, it
  // shows the capability text, three rows and no "Run anyway".
  const needsCapability = failure.missingCapabilities.length > 0;
  // The held message is dismissed first, as the open dialog would otherwise cover the screen
  // navigated to.
  const openApps = () => {
    dismiss();
    navigate({ kind: 'sources' });
  };
  const { title, description } = TEXTS[needsCapability ? 'capabilities' : 'apps'];
  return (
    <Dialog open onOpenChange={dismiss}>
      <DialogPanel>
        <DialogHeader>
          <DialogTitle>{title}</DialogTitle>
          <DialogDescription>{description}</DialogDescription>
        </DialogHeader>
        <ul className="max-h-72 divide-y overflow-y-auto rounded-xl border">
          {failure.missingCapabilities.map((capability) => (
            <CapabilityRow
              key={capability}
              capability={capability}
              onGrant={() => void rpcResponse('platform.openFullDiskAccessSettings')}
            />
          ))}
          {missingApps.map((slug) => {
            // An app that is not found gets the "How to add it" button only after a load without
            // error; until then its row keeps the connect button. Where an account has expired,
            // its id goes along with the connect, so that account is renewed instead of a second
            // one being added.
            const integration = integrations.find(({ id }) => id === slug);
            return (
              <MissingAppRow
                key={slug}
                slug={slug}
                integration={integration}
                connecting={connecting.has(slug)}
                onConnect={() => void connect(slug, expiredAccount(integration)?.id)}
                onAdd={loaded && !error && !integration ? openApps : undefined}
              />
            );
          })}
        </ul>
        <DialogFooter>
          <Button variant="outline" onClick={needsCapability ? dismiss : runAnyway}>
            {needsCapability ? 'Not now' : 'Run anyway'}
          </Button>
          {needsCapability && (
            <Button disabled={checking} onClick={recheck}>
              {checking ? 'Checking…' : "I've granted access — recheck"}
            </Button>
          )}
        </DialogFooter>
      </DialogPanel>
    </Dialog>
  );
}
