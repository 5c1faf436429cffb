import type { LlmConnection, LlmConnectionWithStatus } from '@ostral/core/llm-connections/llm-connection';
import { useState } from 'react';
import { useResource } from '../../stores/data/data-hooks';
import { Button } from '../../ui/button';
import { ErrorState } from '../../ui/error-state';
import { SettingsCard, SettingsSection } from '../../ui/settings/settings-section';
import { Spinner } from '../../ui/spinner';
import { sortConnections } from './connection-status';
import { CredentialHealthNotice } from './credential-health-notice';
import { LlmConnectionDialog } from './llm-connection-dialog';
import { LlmConnectionRow } from './llm-connection-row';

export function AiConnectionsSection() {
  const { data: connections, loaded, error, refetch } = useResource('llmConnections');
  /** Null while the dialog is closed; without a connection it adds a new one. */
  const [setup, setSetup] = useState<{ connection?: LlmConnection } | null>(null);

  /** The default one, or else the first that is left, which then becomes the default. */
  function successorOf({ slug, isDefault }: LlmConnectionWithStatus): string | undefined {
    return connections.find((other) => other.slug !== slug && (isDefault || other.isDefault))?.name;
  }

  function renderPlaceholder() {
    if (error)
      return (
        <ErrorState
          className="pb-6"
          title="Could not load connections"
          description={error.message}
          onRetry={refetch}
        />
      );
    return (
      <p className="px-4 py-6 text-center text-muted-foreground">
        {loaded ? 'No connections configured. Add a connection to get started.' : <Spinner />}
      </p>
    );
  }

  return (
    <>
      <CredentialHealthNotice
        onReauthenticate={() =>
          setSetup({ connection: connections.find(({ isDefault }) => isDefault) ?? connections[0] })
        }
      />
      <SettingsSection title="Connections" description="Manage your AI provider connections.">
        <SettingsCard>
          {connections.length === 0 && renderPlaceholder()}
          {sortConnections(connections).map((connection) => (
            <LlmConnectionRow
              key={connection.slug}
              connection={connection}
              successor={successorOf(connection)}
              onReauthenticate={() => setSetup({ connection })}
            />
          ))}
        </SettingsCard>
        <Button variant="outline" size="sm" className="self-start" onClick={() => setSetup({})}>
          + Add Connection
        </Button>
      </SettingsSection>
      {setup && (
        <LlmConnectionDialog
          connection={setup.connection}
          onClose={() => {
            setSetup(null);
            void refetch();
          }}
        />
      )}
    </>
  );
}
