/*
 * Offers a table as Markdown or CSV for the clipboard, or as an XLSX download. The text or
 * workbook is made from the columns and rows when an item is chosen, not while the menu renders.
 * CSV is asked for without saying how numbers are written, so the default of tableToCsv picks
 * commas or semicolons.
 */
import type { DataTableData } from '@ostral/core/tables/data-table-spec';
import { Check, ChevronDown, Copy, Download } from 'lucide-react';
import { DropdownItem, DropdownMenu, DropdownPanel, DropdownTrigger } from '../../ui/dropdown-menu';
import { IconButton } from '../../ui/icon-button';
import { useCopy } from '../../ui/use-copy';
import { tableToCsv, tableToMarkdown } from './table-text';
import { downloadXlsx } from './xlsx-export';

function CopyIcon({ copied }: { copied: boolean }) {
  return copied ? <Check className="text-success" /> : <Copy />;
}

/** Exports the rows in their given order, however the view is sorted or grouped. */
export function TableExportMenu({
  columns,
  rows,
  filename,
}: Pick<DataTableData, 'columns' | 'rows'> & { filename: string }) {
  // One copy state for each format, so that the check appears beside the item that was chosen. The
  // button shows it for either, as the menu may have closed by then.
  const markdown = useCopy();
  const csv = useCopy();
  return (
    <DropdownMenu>
      <DropdownTrigger asChild>
        <IconButton label="Export table" className="w-auto gap-0.5 px-1.5">
          <CopyIcon copied={markdown.copied || csv.copied} />
          <ChevronDown className="size-3" />
        </IconButton>
      </DropdownTrigger>
      <DropdownPanel align="end" sideOffset={6}>
        <DropdownItem onSelect={() => markdown.copy(tableToMarkdown(columns, rows))}>
          <CopyIcon copied={markdown.copied} />
          Copy as Markdown
        </DropdownItem>
        <DropdownItem onSelect={() => csv.copy(tableToCsv(columns, rows))}>
          <CopyIcon copied={csv.copied} />
          Copy as CSV
        </DropdownItem>
        <DropdownItem onSelect={() => downloadXlsx(columns, rows, filename)}>
          <Download />
          Download as XLSX
        </DropdownItem>
      </DropdownPanel>
    </DropdownMenu>
  );
}
