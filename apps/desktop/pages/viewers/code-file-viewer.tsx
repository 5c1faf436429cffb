/*
 * Shows the text of a file that was read or written in a preview overlay, with a badge for the
 * mode, an optional line range, the command behind the read, and any error. The code appears
 * beside an error only when it is more than the error text itself.
 */
import { FileText, PenLine } from 'lucide-react';
import { PreviewOverlay } from '../rich-content/preview/preview-overlay';
import { CodeLinesView } from './code-lines-view';
import { ViewerContentFrame } from './viewer-content-frame';
import { errorBanner, type ViewerProps } from './viewer-props';

/**
 * The label also forms the error title, as in "Write Failed".
 */
const MODE_BADGES = {
  read: { icon: FileText, label: 'Read', variant: 'blue' },
  write: { icon: PenLine, label: 'Write', variant: 'amber' },
} as const;

interface CodeFileViewerProps extends ViewerProps {
  content: string;
  filePath: string;
  language?: string;
  mode?: keyof typeof MODE_BADGES;
  /**
   * Number of the first line in content, counted from 1; it sets both the subtitle and the
   * numbering of the code.
   */
  startLine?: number;
  numLines?: number;
  totalLines?: number;
  /** The shell command that was run as a file read. */
  command?: string;
}

export function CodeFileViewer(props: CodeFileViewerProps) {
  const { isOpen, onClose, error, content, filePath, language, command } = props;
  const { mode = 'read', startLine = 1, numLines, totalLines } = props;
  const badge = MODE_BADGES[mode];
  // A failed read has nothing to show but its error.
  const hasCode = !error || (content !== '' && content !== error);
  const hasRange = numLines !== undefined && totalLines !== undefined;
  // The dollar sign before the command cannot be selected, so copying by hand takes the command
  // alone.
  return (
    <PreviewOverlay
      isOpen={isOpen}
      onClose={onClose}
      typeBadge={badge}
      filePath={filePath}
      subtitle={hasRange ? `Lines ${startLine}–${startLine + numLines - 1} of ${totalLines}` : undefined}
      error={errorBanner(`${badge.label} Failed`, error)}
    >
      {command && (
        <div className="px-6 pb-2">
          <div className="mx-auto max-w-[850px] rounded-lg bg-card px-4 py-3 shadow-minimal">
            <h2 className="mb-1 font-medium text-muted-foreground text-xs">Command</h2>
            <code className="wrap-anywhere font-mono text-sm">
              <span className="select-none text-muted-foreground">$ </span>
              {command}
            </code>
          </div>
        </div>
      )}
      {hasCode && (
        <ViewerContentFrame title="Code" fitContent>
          <CodeLinesView code={content} filePath={filePath} language={language} startLine={startLine} />
        </ViewerContentFrame>
      )}
    </PreviewOverlay>
  );
}
