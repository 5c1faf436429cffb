// biome-ignore-all lint/suspicious/noArrayIndexKey: the rows and cells of a file have no identity but their position
import { Table } from 'lucide-react';
import { useMemo } from 'react';
import { fileNameOf } from '../rich-content/code/content-language';
import { PreviewOverlay } from '../rich-content/preview/preview-overlay';
import { detectDelimiter, parseCsvRows } from './parse-csv';
import type { ViewerProps } from './viewer-props';

/**
 * Upper bound on the rows handed to the table. Each row becomes real DOM nodes, as nothing here
 * draws only the visible part, so a higher limit costs drawing time as well as parsing time.
 */
const CSV_PREVIEW_ROW_LIMIT = 5000;

/**
 * Follows the parser's return type, so a result can be spread straight into CsvTable.
 */
type ParsedTable = ReturnType<typeof parseCsvRows>;

interface CsvTableViewerProps extends ViewerProps {
  content: string;
  filePath: string;
  delimiter?: string;
}

/**
 * Counts data rows only, as the header is a separate field. A cut table of 5000 rows reads "first
 * 5,000 rows" where the locale groups with commas.
 */
function describeRows({ rows, truncated }: ParsedTable): string {
  return `${truncated ? 'first ' : ''}${rows.length.toLocaleString()} ${rows.length === 1 ? 'row' : 'rows'}`;
}

/**
 * A header without cells stands for an empty file. A blank column name is replaced by its
 * position, so a nameless second column reads "Column 2". Row numbers count from 1 below the
 * header, so they are not line numbers of the file.
 */
function CsvTable({ header, rows, truncated }: ParsedTable) {
  if (header.length === 0) return <p className="text-center text-muted-foreground">Empty file</p>;
  return (
    <div className="mx-6 max-h-[75vh] overflow-auto rounded-lg border bg-card">
      <table className="min-w-full border-separate border-spacing-0 text-left font-mono text-xs">
        <thead className="sticky top-0 bg-foreground-3">
          <tr className="*:whitespace-nowrap *:border-b *:px-3 *:py-2 *:font-medium">
            <th className="w-px select-none text-right text-muted-foreground">#</th>
            {header.map((name, column) => (
              <th key={column} dir="auto">
                {name || `Column ${column + 1}`}
              </th>
            ))}
          </tr>
        </thead>
        <tbody>
          {rows.map((cells, row) => (
            <tr key={row} className="align-top *:whitespace-pre *:px-3 *:py-1.5 even:bg-foreground/2">
              <td className="select-none text-right text-muted-foreground">{row + 1}</td>
              {cells.map((cell, column) => (
                <td key={column} dir="auto">
                  {cell}
                </td>
              ))}
            </tr>
          ))}
        </tbody>
      </table>
      {truncated && (
        <p className="sticky left-0 border-t p-3 text-center text-muted-foreground text-xs">
          Showing first {CSV_PREVIEW_ROW_LIMIT.toLocaleString()} rows. Open externally to see the rest.
        </p>
      )}
    </div>
  );
}

/**
 * An error takes the place of both the table and the row count, though the content is parsed all
 * the same.
 */
export function CsvTableViewer({
  isOpen,
  onClose,
  error,
  content,
  filePath,
  delimiter,
}: CsvTableViewerProps) {
  // A delimiter from the caller wins over detection. Memoised so that opening or closing the
  // overlay does not parse the text again.
  const table = useMemo(
    () => parseCsvRows(content, delimiter ?? detectDelimiter(content), CSV_PREVIEW_ROW_LIMIT),
    [content, delimiter],
  );
  return (
    <PreviewOverlay
      isOpen={isOpen}
      onClose={onClose}
      typeBadge={{ icon: Table, label: 'Table', variant: 'green' }}
      filePath={filePath}
      title={fileNameOf(filePath)}
      subtitle={error ? undefined : describeRows(table)}
    >
      {error ? <p className="text-center text-destructive-text">{error}</p> : <CsvTable {...table} />}
    </PreviewOverlay>
  );
}
