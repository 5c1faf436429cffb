/*
 * Shows the table of a fenced block as a spreadsheet, inline in a frame and again in a fullscreen
 * overlay. `TableSource` gets the data from the code, and the view hands the same data to both
 * grids. The only state kept here is whether the overlay is open.
 */
import type { DataTableData } from '@ostral/core/tables/data-table-spec';
import { countOf } from '@ostral/core/text/count-of';
import { useState } from 'react';
import { BlockFrame, FullscreenButton } from '../frame/block-frame';
import type { RichBlockProps } from '../rich-block-props';
import { SpreadsheetGrid } from './spreadsheet-grid';
import { TableExportMenu } from './table-export-menu';
import { TableFullscreenOverlay } from './table-fullscreen-overlay';
import { TableSource } from './table-source';

const DEFAULT_NAME = 'Spreadsheet';

function titleOf({ filename, sheetName }: DataTableData): string {
  // A file "deals" with the sheet "May" gives "deals — May". A missing part is dropped first, so
  // no dash is left over.
  return [filename, sheetName].filter(Boolean).join(' — ') || DEFAULT_NAME;
}

function SpreadsheetView({ data, className }: { data: DataTableData; className?: string }) {
  const [expanded, setExpanded] = useState(false);
  const { columns, rows, filename, sheetName } = data;
  // The export is named after the file, or else the sheet, not after the joined title. The
  // subtitle counts the data's rows and columns.
  return (
    <BlockFrame
      title={titleOf(data)}
      actions={<FullscreenButton onClick={() => setExpanded(true)} />}
      className={className}
    >
      <SpreadsheetGrid data={data} inline />
      <TableFullscreenOverlay
        isOpen={expanded}
        onClose={() => setExpanded(false)}
        title={titleOf(data)}
        subtitle={`${countOf(rows.length, 'row')} × ${countOf(columns.length, 'col')}`}
        headerActions={
          <TableExportMenu columns={columns} rows={rows} filename={filename || sheetName || DEFAULT_NAME} />
        }
      >
        <SpreadsheetGrid data={data} />
      </TableFullscreenOverlay>
    </BlockFrame>
  );
}

export default function MarkdownSpreadsheetBlock({ code, className }: RichBlockProps) {
  return (
    <TableSource code={code} className={className} kind="spreadsheet" titleOf={titleOf}>
      {(data) => <SpreadsheetView data={data} className={className} />}
    </TableSource>
  );
}
