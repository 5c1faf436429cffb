/*
 * Shows one app that a workflow needs, with its status and at most one action. A connected app
 * gets a check mark whatever its other flags say, an unlisted one gets no button because its
 * status label has to suffice, and the rest can be connected or reconnected.
 */
import { Button } from '../../ui/button';
import { RequiredAppLogo } from './required-app-logo';
import type { RequiredApp } from './use-required-apps';

export function OnboardingAppConnectRow({ app }: { app: RequiredApp }) {
  const idleLabel = app.signInExpired ? 'Reconnect' : 'Connect';
  return (
    <li className="flex items-center gap-3 px-4 py-3">
      <RequiredAppLogo slug={app.slug} className="size-7" />
      <div className="min-w-0 flex-1">
        <p className="truncate font-medium">{app.name}</p>
        <p className="text-muted-foreground text-xs">{app.statusLabel}</p>
      </div>
      {app.isConnected ? (
        <span className="font-medium text-success-text text-xs">✓ Connected</span>
      ) : app.isUnlisted ? null : (
        <Button variant="outline" size="sm" disabled={app.isConnecting} onClick={app.connect}>
          {app.isConnecting ? 'Connecting…' : idleLabel}
        </Button>
      )}
    </li>
  );
}
