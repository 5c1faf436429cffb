/*
 * Shows a value as a JSON tree in an overlay, below the input of the tool if one is named. The
 * value goes through parseNestedJson before it reaches the tree.
 */
import { Braces } from 'lucide-react';
import { useMemo } from 'react';
import { JsonTree } from '../rich-content/json/json-tree';
import { parseNestedJson } from '../rich-content/json/parse-nested-json';
import { PreviewOverlay } from '../rich-content/preview/preview-overlay';
import { ToolInputSection } from './tool-input-section';
import { ViewerContentFrame } from './viewer-content-frame';
import { errorBanner, type ToolCallProps, type ViewerProps } from './viewer-props';

interface JsonDataViewerProps extends ViewerProps, ToolCallProps {
  data: unknown;
  filePath?: string;
  title?: string;
  /**
   * Heads the error banner, for callers whose failure is not one of parsing.
   */
  errorLabel?: string;
}

export function JsonDataViewer(props: JsonDataViewerProps) {
  const {
    isOpen,
    onClose,
    error,
    errorLabel = 'Parse Error',
    data,
    filePath,
    title = 'JSON',
    qualifiedToolName,
  } = props;
  // Memoised by the identity of data: a caller that builds a new object on each render has it
  // parsed each time.
  const value = useMemo(() => parseNestedJson(data), [data]);
  return (
    <PreviewOverlay
      isOpen={isOpen}
      onClose={onClose}
      typeBadge={{ icon: Braces, label: 'JSON', variant: 'blue' }}
      filePath={filePath}
      title={title}
      error={errorBanner(errorLabel, error)}
    >
      <ViewerContentFrame title="JSON">
        <div className="space-y-4 p-5">
          {qualifiedToolName && <ToolInputSection toolName={qualifiedToolName} input={props.toolInput} />}
          <JsonTree value={value} />
        </div>
      </ViewerContentFrame>
    </PreviewOverlay>
  );
}
