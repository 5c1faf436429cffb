/*
 * Shows the configured servers in groups, or a message with a button to add one if there are none.
 * Each entry is joined with its check state into a row model, the rows are sorted into groups, and
 * headings and rows go into a single array. The only state held here is which row is open.
 */
import type { LocalMcpServerEntry } from '@ostral/core/local-mcp/server-records';
import { Plug } from 'lucide-react';
import { useState } from 'react';
import { Button } from '../../ui/button';
import { EmptyMessage } from '../../ui/empty-state';
import { SettingsCard } from '../../ui/settings/settings-section';
import { describeServer, SERVER_GROUPS } from './row-model';
import type { CheckState } from './row-status';
import type { ServerActions } from './server-actions';
import { LocalMcpServerRow } from './server-row';

interface ServerListProps {
  servers: readonly LocalMcpServerEntry[];
  /**
   * Called for each server on each render, so it should only look things up.
   */
  stateOf: (server: LocalMcpServerEntry) => CheckState;
  actions: ServerActions;
  onAdd: () => void;
  /** A file, or an entry of one, could not be read. */
  hasFaultyFile: boolean;
}

function LocalMcpEmptyState({ onAdd, hasFaultyFile }: Pick<ServerListProps, 'onAdd' | 'hasFaultyFile'>) {
  // With no servers there are two cases: nothing is configured, or something is but could not be
  // read. The second must not claim that nothing was found.
  return (
    <SettingsCard>
      <EmptyMessage
        className="py-10"
        icon={<Plug />}
        title={hasFaultyFile ? 'No local connection could be read.' : 'No local connections configured.'}
        description={
          hasFaultyFile
            ? 'See below which config file needs a correction.'
            : 'Ostral did not find any local tool connections in the workspace or global config files.'
        }
      >
        <Button variant="outline" size="sm" onClick={onAdd}>
          Add connection
        </Button>
      </EmptyMessage>
    </SettingsCard>
  );
}

export function LocalMcpServerList({ servers, stateOf, actions, onAdd, hasFaultyFile }: ServerListProps) {
  // Not by fingerprint: storing a credential changes that, and the row should stay open.
  const [expandedId, setExpandedId] = useState<string | null>(null);
  // Stands below `useState` because React needs the same hooks in the same order on each render,
  // also when the list becomes empty or fills again.
  if (servers.length === 0) return <LocalMcpEmptyState onAdd={onAdd} hasFaultyFile={hasFaultyFile} />;
  const rows = servers.map((server) => describeServer(server, stateOf(server)));

  // One flat list, so that a row keeps its focus when it moves to another group.
  const items = SERVER_GROUPS.flatMap((group) => {
    // `SERVER_GROUPS` sets the order of the groups, and within one the servers keep the order they
    // came in. A row whose group is not in that list would not be drawn.
    const members = rows.filter((row) => row.group === group);
    // An empty group gives nothing to `flatMap`, so it leaves no heading behind.
    if (members.length === 0) return [];
    return [
      <h4 key={group} className="bg-foreground/2 px-4 py-1.5 font-medium text-muted-foreground text-xs">
        {group}
      </h4>,
      ...members.map((row) => {
        // Serves as React key and as the mark of the open row, for example `global:files`. With
        // one id in the state, opening a row closes the one before, and a second click sets it
        // back to null.
        const id = `${row.server.scope}:${row.server.key}`;
        return (
          <LocalMcpServerRow
            key={id}
            row={row}
            actions={actions}
            expanded={id === expandedId}
            onToggle={() => setExpandedId(id === expandedId ? null : id)}
          />
        );
      }),
    ];
  });
  return (
    <SettingsCard divided={false} className="divide-y divide-foreground/7">
      {items}
    </SettingsCard>
  );
}
