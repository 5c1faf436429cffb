/*
 * Turns the text of a block into table data and hands it to a render function. The text is parsed
 * into a spec, the file named by its src is loaded if there is one, and resolveDataTable joins the
 * two. Until that yields data, the block shows its own code, a loading note or the error.
 */
import {
  type DataTableData,
  parseDataTableFile,
  parseDataTableSpec,
  resolveDataTable,
  type TableKind,
} from '@ostral/core/tables/data-table-spec';
import { type ReactNode, useMemo } from 'react';
import { usePlatformActionsContext } from '../../platform/platform-actions';
import { CodeBlock } from '../code/code-block';
import { useLoadedFile } from '../file-preview/use-loaded-file';
import { BlockFrame, BlockStatus } from '../frame/block-frame';
import { NewerFileNote } from '../frame/newer-file-note';
import type { RichBlockProps } from '../rich-block-props';

interface TableSourceProps extends RichBlockProps {
  kind: TableKind;
  titleOf: (data: DataTableData) => string;
  children: (data: DataTableData) => ReactNode;
}

/** Gives its child the table of a block, from the block's text or from the file that the text names. */
export function TableSource({ code, className, kind, titleOf, children }: TableSourceProps) {
  const spec = useMemo(() => parseDataTableSpec(code), [code]);
  const { onReadFile } = usePlatformActionsContext();
  // Stays undefined where the platform cannot read files. A failed read and a failed parse both
  // reject the same promise, so useLoadedFile meets them alike.
  const readTable = onReadFile && (async (path: string) => parseDataTableFile(await onReadFile(path), kind));
  const file = useLoadedFile(spec?.src, readTable, 'Failed to read data file');
  const data = useMemo(() => resolveDataTable(spec, file.data), [spec, file.data]);

  if (data)
    return (
      <>
        <NewerFileNote path={spec?.src} />
        {children(data)}
      </>
    );
  // Without a spec, or with no load started, there is nothing to wait for, so the reader gets the
  // source itself.
  if (!spec || file.status === 'idle') return <CodeBlock code={code} language="json" className={className} />;
  return (
    <BlockFrame
      title={titleOf(spec)}
      className={className}
      data-loading={file.status === 'loading' ? '' : undefined}
    >
      <BlockStatus failed={file.status === 'error'}>{file.error ?? 'Loading data…'}</BlockStatus>
    </BlockFrame>
  );
}
