/*
 * Holds the two introductions that the companion can speak above its sidebar row: one asks the
 * user to connect a first app, the other tells what happens once apps are connected. Both put
 * their text into the same bubble, which handles folding and remembers the user's choice under one
 * storage key. Folding one therefore also folds the other when it is mounted later. The connect
 * card starts a connection directly where it can and otherwise leads to the sources page.
 */
import { ChevronDown } from 'lucide-react';
import { type ReactNode, useState, useSyncExternalStore } from 'react';
import { navigate } from '../../routes/navigation';
import { SourceIcon } from '../../sources/source-icon';
import { useIntegrationConnect } from '../../sources/use-integration-connect';
import { storageKeys } from '../../storage/storage-keys';
import { readStoredValue, writeStoredValue } from '../../storage/stored-value';
import { useIntegrations, useIsOffered } from '../../stores/data/data-hooks';
import { useActiveWorkspaceId } from '../../stores/workspace/workspace-state';
import { Button } from '../../ui/button';
import { cn } from '../../ui/cn';
import { Spinner } from '../../ui/spinner';
import { subscribeToResize } from '../../ui/subscribe-to-resize';
import { HEARTBEAT_CONNECT_APP_CHOICES } from './connect-app-choices';

/** Below this height the open card would leave the session list two rows. */
const LOW_WINDOW_HEIGHT = 700;

/** A speech bubble over the companion. It is open, but folded in a low window, until the user decides. */
function TutorialCard({ spriteName, children }: { spriteName: string; children: ReactNode }) {
  // The snapshot is a boolean, so a resize redraws the card only when it crosses the limit. Going
  // from 800 to 720 changes nothing, while going from 720 to 690 turns this true.
  const isLowWindow = useSyncExternalStore(subscribeToResize, () => window.innerHeight < LOW_WINDOW_HEIGHT);
  // Null means that the user has not decided. The function form reads the storage once, on mount,
  // and not on each render.
  const [choice, setFolded] = useState(() =>
    readStoredValue<boolean | null>(storageKeys.heartbeatIntroFolded, null),
  );
  // This has to be `??`, because false is a real choice. In a window 650 high, null gives a folded
  // card, but a stored false keeps it open.
  const isFolded = choice ?? isLowWindow;

  // Flips what is on screen, not the stored choice. The first click in a low window finds `choice`
  // null and the card folded, so it stores false. From then on the window's height no longer
  // matters.
  function toggle(): void {
    setFolded(!isFolded);
    writeStoredValue(storageKeys.heartbeatIntroFolded, !isFolded);
  }

  // The body scrolls inside a height limit that follows the window. With a 16px rem, a window 900
  // high allows 360 (40vh), one of 700 allows 236 (the height less 29rem), and one of 600 gets the
  // minimum of 176.
  return (
    <section
      aria-label="Heartbeat introduction"
      className="relative mb-2 rounded-xl border bg-popover-solid text-xs"
    >
      <button
        type="button"
        aria-expanded={!isFolded}
        className="flex w-full cursor-pointer items-center justify-between gap-1 rounded-xl py-2 pr-2 pl-3 text-left font-medium"
        onClick={toggle}
      >
        <span>Hey, I'm {spriteName}, your Ostral companion</span>
        <ChevronDown
          className={cn(
            'size-3.5 shrink-0 text-muted-foreground transition-transform',
            isFolded && 'rotate-180',
          )}
        />
      </button>
      {!isFolded && (
        <div className="flex max-h-[clamp(11rem,100vh-29rem,40vh)] flex-col gap-1.5 overflow-y-auto px-3 pb-3">
          {children}
        </div>
      )}
      <span className="absolute -bottom-[5px] left-4 size-2 rotate-45 border-r border-b bg-popover-solid" />
    </section>
  );
}

interface ConnectAppRowProps {
  /**
   * Taken from the list itself, so a field added to the choices there is known here too.
   */
  choice: (typeof HEARTBEAT_CONNECT_APP_CHOICES)[number];
  connecting: boolean;
  onClick(): void;
}

/**
 * While connecting, this row is disabled and trades its icon for a spinner of the same footprint.
 * The other rows stay usable, since each gets its own flag.
 */
function HeartbeatConnectAppRow({
  choice: { iconSrc, label, detail },
  connecting,
  onClick,
}: ConnectAppRowProps) {
  // The label for screen readers stays the same during a connection, although the visible name
  // changes to "Connecting...".
  return (
    <button
      type="button"
      aria-label={`${label}: ${detail}`}
      disabled={connecting}
      className="flex w-full items-center gap-2 rounded-lg p-1 text-left enabled:cursor-pointer enabled:hover:bg-foreground/5"
      onClick={onClick}
    >
      {connecting ? (
        <span className="flex size-8 shrink-0 items-center justify-center rounded-lg bg-card text-sm shadow-minimal">
          <Spinner />
        </span>
      ) : (
        <SourceIcon name={label} icon={iconSrc} />
      )}
      <span className="min-w-0">
        <span className="block truncate font-medium">{connecting ? 'Connecting...' : label}</span>{' '}
        <span className="block truncate text-2xs text-muted-foreground">{detail}</span>
      </span>
    </button>
  );
}

export function HeartbeatConnectAppCard({ spriteName }: { spriteName: string }) {
  // Connections are tracked as a set of ids, so several rows can show a spinner at once.
  const { connectingIntegrationIds, onConnectIntegration } = useIntegrationConnect(useActiveWorkspaceId());
  const { data: catalog } = useIntegrations();
  // Without this offer the rows give way to a single button that opens the sources page.
  const offersApps = useIsOffered('apps');
  // An app that the backend does not list cannot be connected yet; the apps page says how to add it.
  const connect = (id: string) =>
    catalog.some((app) => app.id === id) ? onConnectIntegration(id) : navigate({ kind: 'sources' });
  return (
    <TutorialCard spriteName={spriteName}>
      <p className="text-muted-foreground">
        Ostral doesn't only help when you ask. I can use connected apps to understand what needs attention and
        surface practical next steps.
      </p>
      <p className="text-muted-foreground">
        I can spot messages that need replies, meetings worth preparing for, and threads you shouldn't miss.
      </p>
      {offersApps ? (
        <>
          <p className="font-medium">Ready to start? Connect one app.</p>
          <div className="-mx-1 -mb-1">
            {HEARTBEAT_CONNECT_APP_CHOICES.map((choice) => (
              <HeartbeatConnectAppRow
                key={choice.id}
                choice={choice}
                connecting={connectingIntegrationIds.has(choice.id)}
                onClick={() => connect(choice.id)}
              />
            ))}
          </div>
        </>
      ) : (
        <Button
          variant="outline"
          size="xs"
          className="shrink-0 self-start"
          onClick={() => navigate({ kind: 'sources' })}
        >
          Add your first app
        </Button>
      )}
    </TutorialCard>
  );
}

/**
 * Serves both the workspace still being set up and the active one whose introduction has not been
 * dismissed. Only the second passes `onDismiss`.
 */
export function HeartbeatAppsConnectedCard({
  spriteName,
  onDismiss,
}: {
  spriteName: string;
  /**
   * When absent, the "Got it" button is left out and the card can only be folded. When present,
   * the button sticks to the bottom of the scrolling body, so it stays in reach in a low window.
   */
  onDismiss?: () => void;
}) {
  return (
    <TutorialCard spriteName={spriteName}>
      <p className="text-muted-foreground">
        You're connected. I can use your apps to understand what's happening and bring you useful next steps
        before you ask.
      </p>
      <p className="text-muted-foreground">
        I'll run quietly in the background and only show up when something looks actionable.
      </p>
      {onDismiss && (
        <Button variant="outline" size="xs" className="sticky bottom-0 shrink-0 self-end" onClick={onDismiss}>
          Got it
        </Button>
      )}
    </TutorialCard>
  );
}
