/*
 * Tells the user what connecting an app means for their data before it happens. The dialog starts
 * no connection itself: it reports the choice through onConfirm or onDismiss and leaves the rest
 * to its parent. The app's name and icon are looked up in the integrations by slug, with fallbacks
 * for an app that is not found there.
 */
import { isHeartbeatSupportedIntegration } from '@ostral/core/heartbeat/supported-integrations';
import { displayNameForSlug } from '@ostral/core/integrations/integration-names';
import { useIntegrations } from '../../stores/data/data-hooks';
import { AppLogoMark } from '../../ui/app-logo-mark';
import { Button } from '../../ui/button';
import { Dialog, DialogDescription, DialogHeader, DialogPanel, DialogTitle } from '../../ui/dialog';
import { SourceIcon } from '../source-icon';
import { SecureConnectionBadge } from './secure-connection-badge';

interface ConnectPrivacyDialogProps {
  slug: string;
  onConfirm(): void;
  /**
   * Also the handler for the dialog's own closing, such as by Escape.
   */
  onDismiss(): void;
}

/**
 * A fixed element without props or state, so the same one can be placed on both sides of the
 * badge.
 */
const link = <span className="w-8 border-foreground/20 border-t border-dashed" />;

export function ConnectPrivacyDialog({ slug, onConfirm, onDismiss }: ConnectPrivacyDialogProps) {
  // Undefined while the list has not arrived or when it lacks the slug, hence the optional access
  // below.
  const app = useIntegrations().data.find(({ id }) => id === slug);
  // An empty name falls through as well as a missing one. With neither source giving a name, the
  // title reads "Connect this app".
  const name = app?.name || displayNameForSlug(slug) || 'this app';
  // The dialog is open as long as it is mounted, so the parent has to stop rendering it after
  // either callback.
  return (
    <Dialog open onOpenChange={onDismiss}>
      <DialogPanel className="max-w-md">
        <DialogHeader>
          <DialogTitle>Connect {name}</DialogTitle>
          <DialogDescription>
            Ostral is private by default. Your data is stored locally. We do not read or store your data.
            {/* It begins at once, without being asked. */}
            <span className="mt-2 block">
              Once {name} is connected, the agent reads through it to get to know your work
              {isHeartbeatSupportedIntegration(slug) && ', and from then on checks it for what needs you'}.
              What it reads goes to your AI provider.
            </span>
          </DialogDescription>
        </DialogHeader>
        <div className="flex items-center justify-center gap-2 rounded-xl bg-[radial-gradient(var(--border)_1px,transparent_1px)] bg-foreground/2 bg-size-[12px_12px] py-10">
          <span className="grid size-12 place-items-center rounded-xl bg-card shadow-minimal">
            <AppLogoMark className="size-7" />
          </span>
          {link}
          <SecureConnectionBadge className="size-9" />
          {link}
          <SourceIcon name={name} icon={app?.icon} size="lg" />
        </div>
        <Button size="lg" className="w-full" onClick={onConfirm}>
          Connect {name} to Ostral
        </Button>
      </DialogPanel>
    </Dialog>
  );
}
