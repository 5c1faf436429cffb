/*
 * Shows a floating card once an update has been downloaded, with the choice to restart now,
 * install when idle, or dismiss. UpdateReadyCard decides whether there is a version to offer and
 * wraps the view in AnimatePresence, which keeps it mounted until its exit animation ends. The
 * view holds the actions and reports back through onScheduled. The release notes load their
 * renderer lazily under a Suspense of their own, so the heading and buttons work before the notes
 * appear.
 */
import { X } from 'lucide-react';
import { AnimatePresence, motion } from 'motion/react';
import { lazy, Suspense, useEffect, useState } from 'react';
import { platformServices } from '../bridge-client/platform-services';
import { useAppStore } from '../stores/app/app-store';
import { dismissUpdate, installUpdate } from '../stores/app/update-actions';
import { trackUiAnalyticsEvent } from '../telemetry/analytics';
import { useAsyncAction } from '../telemetry/use-async-action';
import { appToast } from '../ui/app-toast';
import { Button } from '../ui/button';
import { IconButton } from '../ui/icon-button';
import { Spinner } from '../ui/spinner';
import { toastFailure } from '../ui/toast-failure';
import { condenseReleaseNotes } from './condense-release-notes';

/** A good part of the page's code, which a window that starts can do without. */
const MarkdownRenderer = lazy(async () => ({
  default: (await import('../rich-content/markdown/markdown-renderer')).MarkdownRenderer,
}));

/**
 * Serves as both the start and the exit state, so the card leaves the way it came.
 */
const HIDDEN = { opacity: 0, y: 8, scale: 0.95 };

/**
 * Lives outside the component, so a card that mounts again for the same version is not counted as
 * shown twice.
 */
const announcedVersions = new Set<string>();

function track(action: 'shown' | 'dismiss', version: string): void {
  trackUiAnalyticsEvent({ type: 'desktop_update_card_action', properties: { action, version } });
}

interface ViewProps {
  version: string;
  releaseNotes?: string | null;
  onScheduled: () => void;
}

function UpdateReadyCardView({ version, releaseNotes, onScheduled }: ViewProps) {
  // While a restart is pending both buttons are disabled, so an idle install cannot be scheduled
  // on top of it.
  const restart = useAsyncAction(installUpdate);

  useEffect(() => {
    // The test must come before the add, or the event would never be sent.
    if (!announcedVersions.has(version)) track('shown', version);
    announcedVersions.add(version);
  }, [version]);

  function dismiss(): void {
    track('dismiss', version);
    dismissUpdate(version);
  }

  // onScheduled runs only after the service has accepted the request, and it makes the parent
  // remove the card. If the call fails, the card stays with its buttons, and the toast gives the
  // reason.
  async function installWhenIdle(): Promise<void> {
    try {
      await platformServices.updates.scheduleIdleInstall(version);
      onScheduled();
      appToast('Will restart when you’re away');
    } catch (error) {
      toastFailure('Couldn’t schedule idle install', error);
    }
  }

  return (
    <motion.aside
      aria-label="Update ready"
      className="peer/update fixed bottom-4 left-4 z-panel flex w-[calc(var(--sidebar-width,228px)-32px)] flex-col gap-2 rounded-xl bg-card p-3 shadow-floating"
      initial={HIDDEN}
      animate={{ opacity: 1, y: 0, scale: 1 }}
      exit={HIDDEN}
      transition={{ duration: 0.2 }}
    >
      <div className="flex items-center justify-between gap-1">
        <h2 className="font-medium text-xs">Update ready — v{version}</h2>
        <IconButton
          label="Dismiss update notification"
          tooltip="Dismiss"
          size="sm"
          className="-mr-1"
          onClick={dismiss}
        >
          <X />
        </IconButton>
      </div>
      {releaseNotes && (
        <div className="max-h-[40vh] overflow-y-auto text-muted-foreground text-xs [&_h2]:mt-2! [&_h2]:mb-1! [&_h2]:text-xs!">
          <Suspense>
            <MarkdownRenderer mode="minimal">{condenseReleaseNotes(releaseNotes)}</MarkdownRenderer>
          </Suspense>
        </div>
      )}
      <div className="flex gap-2 *:flex-1">
        <Button size="xs" variant="outline" disabled={restart.pending} onClick={installWhenIdle}>
          Later
        </Button>
        <Button size="xs" disabled={restart.pending} onClick={() => restart.trigger()}>
          {restart.pending && <Spinner />}
          {restart.pending ? 'Restarting…' : 'Restart'}
        </Button>
      </div>
    </motion.aside>
  );
}

/** Offers a downloaded update, until the user has dismissed or scheduled that version. */
export function UpdateReadyCard() {
  const info = useAppStore((state) => state.updateInfo);
  const dismissedVersion = useAppStore((state) => state.dismissedUpdateVersion);
  // Kept in this component alone, while the dismissed version comes from the app store.
  const [scheduledVersion, setScheduledVersion] = useState<string>();
  // Null until the download is ready, so an update still being fetched shows nothing. Both
  // refusals compare exact versions: after 1.4.0 is dismissed, a ready 1.5.0 brings the card back.
  const version = info?.downloadState === 'ready' ? info.latestVersion : null;
  return (
    <AnimatePresence>
      {version && version !== dismissedVersion && version !== scheduledVersion && (
        <UpdateReadyCardView
          version={version}
          releaseNotes={info?.releaseNotes}
          onScheduled={() => setScheduledVersion(version)}
        />
      )}
    </AnimatePresence>
  );
}
