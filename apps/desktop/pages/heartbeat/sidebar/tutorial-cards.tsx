import type { ReactNode } from 'react';
import { SourceIcon } from '../../sources/source-icon';
import { useIntegrationConnect } from '../../sources/use-integration-connect';
import { useWorkspaceId } from '../../stores/workspace/workspace-state';
import { Button } from '../../ui/button';
import { Spinner } from '../../ui/spinner';
import { HEARTBEAT_CONNECT_APP_CHOICES } from './connect-app-choices';

/** A speech bubble over the companion. In a low window it scrolls, to leave the session list its room. */
function TutorialCard({ spriteName, children }: { spriteName: string; children: ReactNode }) {
  return (
    <div className="relative mb-2 rounded-xl border bg-popover-solid text-xs">
      <section
        aria-label="Heartbeat introduction"
        className="flex max-h-[38vh] flex-col gap-1.5 overflow-y-auto p-3"
      >
        <p className="font-medium">Hey, I'm {spriteName}, your Ostral companion</p>
        {children}
      </section>
      <span className="absolute -bottom-[5px] left-4 size-2 rotate-45 border-r border-b bg-popover-solid" />
    </div>
  );
}

interface ConnectAppRowProps {
  choice: (typeof HEARTBEAT_CONNECT_APP_CHOICES)[number];
  connecting: boolean;
  onClick(): void;
}

function HeartbeatConnectAppRow({
  choice: { iconSrc, label, detail },
  connecting,
  onClick,
}: ConnectAppRowProps) {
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
        <span className="block truncate font-medium">{connecting ? 'Connecting...' : label}</span>
        <span className="block truncate text-2xs text-muted-foreground">{detail}</span>
      </span>
    </button>
  );
}

export function HeartbeatConnectAppCard({ spriteName }: { spriteName: string }) {
  const { connectingIntegrationIds, onConnectIntegration } = useIntegrationConnect(useWorkspaceId());
  return (
    <TutorialCard spriteName={spriteName}>
      <p className="text-muted-foreground">
        Ostral doesn't only help when you ask. I can use connected apps to understand what needs attention and
        surface practical next steps.
      </p>
      <p className="text-muted-foreground">
        I can spot messages that need replies, meetings worth preparing for, and threads you shouldn't miss.
      </p>
      <p className="font-medium">Ready to start? Connect one app.</p>
      <div className="-mx-1 -mb-1">
        {HEARTBEAT_CONNECT_APP_CHOICES.map((choice) => (
          <HeartbeatConnectAppRow
            key={choice.id}
            choice={choice}
            connecting={connectingIntegrationIds.has(choice.id)}
            onClick={() => onConnectIntegration(choice.id)}
          />
        ))}
      </div>
    </TutorialCard>
  );
}

export function HeartbeatAppsConnectedCard({
  spriteName,
  onDismiss,
}: {
  spriteName: string;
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
        <Button variant="outline" size="xs" className="shrink-0 self-end" onClick={onDismiss}>
          Got it
        </Button>
      )}
    </TutorialCard>
  );
}
