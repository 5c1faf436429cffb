/*
 * Lists the tools of one source in a table within a settings section. The rows come from the tools
 * cache under the workspace and source id, and the table is told about loading, failure and
 * emptiness. After a failed load the section header also offers a retry.
 */
import type { ConnectorTool } from '@ostral/contract/rpc/connectors';
import type { IntegrationDetail } from '@ostral/core/integrations/integration';
import type { ColumnDef } from '@tanstack/react-table';
import { Button } from '../../ui/button';
import { SettingsCard, SettingsSection } from '../../ui/settings/settings-section';
import { LoadableDataTable } from '../../ui/table/loadable-data-table';
import { connectorTools } from './source-caches';

/**
 * One shared array keeps its identity between renders. An inline [] would give the table new data
 * on each render until the tools arrive.
 */
const NO_TOOLS: ConnectorTool[] = [];

/**
 * Defined outside the component for the same reason: the table sees the same column definitions on
 * each render.
 */
const COLUMNS: ColumnDef<ConnectorTool>[] = [
  {
    accessorKey: 'name',
    header: 'Tool',
    cell: ({ row }) => <span className="font-mono text-xs">{row.original.name}</span>,
  },
  {
    accessorKey: 'description',
    header: 'Description',
    // The text is cut after two lines, so the title attribute carries it in full. A refused tool
    // stays in the list with the reason below it.
    cell: ({ row: { original } }) => (
      <>
        <span title={original.description} className="line-clamp-2 whitespace-normal text-muted-foreground">
          {original.description}
        </span>
        {original.isRefused && (
          <span className="whitespace-normal">
            Agents do not get it: the model provider refuses the names of its parameters.
          </span>
        )}
      </>
    ),
  },
];

export function SourceToolsTable({ source: { workspaceId, id, type } }: { source: IntegrationDetail }) {
  const { data, loading, error, refetch } = connectorTools.useEntry([workspaceId, id]);
  return (
    <SettingsSection
      title="Tools"
      description={`Operations exposed by this ${type === 'mcp' ? 'server' : 'connected app'}.`}
      action={
        error && (
          <Button variant="outline" size="xs" onClick={refetch}>
            Retry
          </Button>
        )
      }
    >
      <SettingsCard>
        <LoadableDataTable
          columns={COLUMNS}
          data={data ?? NO_TOOLS}
          loading={loading}
          error={error?.message}
          maxHeight={400}
          emptyContent="No tools available"
        />
      </SettingsCard>
    </SettingsSection>
  );
}
