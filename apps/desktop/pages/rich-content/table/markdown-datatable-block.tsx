/*
 * Shows the table of a fenced block in a frame, with controls for it and a fullscreen overlay.
 * `TableSource` turns the code into data and passes it to the view, which makes a single
 * controller for both grids. A sort or a collapsed group therefore carries over between the frame
 * and the overlay.
 */
import type { DataTableData } from '@ostral/core/tables/data-table-spec';
import { countOf } from '@ostral/core/text/count-of';
import { useState } from 'react';
import { BlockFrame, FullscreenButton } from '../frame/block-frame';
import type { RichBlockProps } from '../rich-block-props';
import { DataTableGrid } from './data-table-grid';
import { TableControlsMenu } from './table-controls-menu';
import { TableExportMenu } from './table-export-menu';
import { TableFullscreenOverlay } from './table-fullscreen-overlay';
import { TableSource } from './table-source';
import { useDataTableController } from './use-data-table-controller';

function titleOf({ title }: DataTableData): string {
  // An empty title counts as missing too.
  return title || 'Data Table';
}

/**
 * A component of its own, since its hooks need data that exists only once `TableSource` calls its
 * child function.
 */
function DatatableBlockView({ data, className }: { data: DataTableData; className?: string }) {
  const table = useDataTableController(data);
  const [expanded, setExpanded] = useState(false);
  const title = titleOf(data);
  // The row count and the export menu take `data.rows`, so neither changes with the sort or with
  // collapsed groups. The title doubles as the export's file name.
  return (
    <BlockFrame
      title={title}
      className={className}
      actions={
        <>
          <TableControlsMenu table={table} />
          <FullscreenButton alwaysVisible={table.hasActiveControls} onClick={() => setExpanded(true)} />
        </>
      }
    >
      <DataTableGrid table={table} inline />
      <TableFullscreenOverlay
        isOpen={expanded}
        onClose={() => setExpanded(false)}
        title={title}
        subtitle={countOf(data.rows.length, 'row')}
        headerActions={
          <>
            <TableControlsMenu table={table} alwaysVisible />
            <TableExportMenu columns={data.columns} rows={data.rows} filename={title} />
          </>
        }
      >
        <DataTableGrid table={table} />
      </TableFullscreenOverlay>
    </BlockFrame>
  );
}

export default function MarkdownDatatableBlock({ code, className }: RichBlockProps) {
  return (
    <TableSource code={code} className={className} kind="datatable" titleOf={titleOf}>
      {(data) => <DatatableBlockView data={data} className={className} />}
    </TableSource>
  );
}
