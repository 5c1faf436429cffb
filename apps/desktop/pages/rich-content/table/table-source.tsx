import {
  type DataTableData,
  parseDataTableFile,
  parseDataTableSpec,
  resolveDataTable,
  type TableKind,
} from '@ostral/core/tables/data-table-spec';
import { type ReactNode, useMemo } from 'react';
import { usePlatformActionsContext } from '../../platform/platform-actions';
import { InfoBox } from '../../ui/info-box';
import { CodeBlock } from '../code/code-block';
import { useLoadedFile } from '../file-preview/use-loaded-file';
import { BlockFrame, BlockStatus } from '../frame/block-frame';
import type { RichBlockProps } from '../rich-block-props';
import { useLaterChange } from '../written-at';

interface TableSourceProps extends RichBlockProps {
  kind: TableKind;
  titleOf: (data: DataTableData) => string;
  children: (data: DataTableData) => ReactNode;
}

/** The next run of an automation may have written its rows over those that an answer was about. */
function NewerFileNote({ path }: { path: string }) {
  const when = useLaterChange(path, usePlatformActionsContext());
  if (!when) return null;
  return (
    <InfoBox variant="warning" className="mb-2">
      {`These rows are newer than this answer: their file was saved again on ${when}.`}
    </InfoBox>
  );
}

/** Gives its child the table of a block, from the block's text or from the file that the text names. */
export function TableSource({ code, className, kind, titleOf, children }: TableSourceProps) {
  const spec = useMemo(() => parseDataTableSpec(code), [code]);
  const { onReadFile } = usePlatformActionsContext();
  const readTable = onReadFile && (async (path: string) => parseDataTableFile(await onReadFile(path), kind));
  const file = useLoadedFile(spec?.src, readTable, 'Failed to read data file');
  const data = useMemo(() => resolveDataTable(spec, file.data), [spec, file.data]);

  if (data)
    return (
      <>
        {spec?.src && <NewerFileNote path={spec.src} />}
        {children(data)}
      </>
    );
  if (!spec || file.status === 'idle') return <CodeBlock code={code} language="json" className={className} />;
  return (
    <BlockFrame title={titleOf(spec)} className={className}>
      <BlockStatus failed={file.status === 'error'}>{file.error ?? 'Loading data…'}</BlockStatus>
    </BlockFrame>
  );
}
