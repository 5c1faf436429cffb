import { classifyFile } from '@ostral/core/files/file-classification';
import { Globe, PenLine } from 'lucide-react';
import { useMemo } from 'react';
import { usePlatformActionsContext } from '../../platform/platform-actions';
import { detectContentLanguage } from '../../rich-content/code/content-language';
import { ImagePreviewOverlay } from '../../rich-content/image/image-preview-overlay';
import { errorBoundaryReporter } from '../../telemetry/error-reporter';
import { SectionErrorBoundary } from '../../ui/section-error-boundary';
import { CodeFileViewer } from '../../viewers/code-file-viewer';
import { MultiFileDiffViewer } from '../../viewers/diff/multi-file-diff-viewer';
import { DocumentPreviewViewer } from '../../viewers/document-preview-viewer';
import { GenericToolViewer } from '../../viewers/generic-tool-viewer';
import { JsonDataViewer } from '../../viewers/json-data-viewer';
import { MarkdownDocumentViewer } from '../../viewers/markdown-document-viewer';
import { TerminalViewer } from '../../viewers/terminal/terminal-viewer';
import { resolveToolDetailView, type ToolDetailTarget } from '../../viewers/tool-results/tool-detail-view';
import type { LinkHandlers } from '../transcript/transcript-handlers';
import { useDiffViewerSettings } from './use-diff-viewer-settings';

const BOUNDARY_ID = 'chat-display-overlays';

interface ToolViewerProps extends LinkHandlers {
  target: ToolDetailTarget;
  diffSettings: ReturnType<typeof useDiffViewerSettings>;
  onClose: () => void;
}

function ToolViewer({ target, diffSettings, onClose, ...links }: ToolViewerProps) {
  const view = useMemo(() => resolveToolDetailView(target), [target]);
  const { onReadFileDataUrl } = usePlatformActionsContext();
  const overlay = { isOpen: true, onClose };
  const document = { ...overlay, ...links, error: view.error, errorLabel: 'Tool Failed' };
  switch (view.type) {
    case 'code':
      // The agent was shown the picture, so there is no text.
      if (onReadFileDataUrl && !view.content && classifyFile(view.filePath) === 'image')
        return <ImagePreviewOverlay {...overlay} filePath={view.filePath} loadDataUrl={onReadFileDataUrl} />;
      return <CodeFileViewer {...overlay} {...view} />;
    case 'multi-diff':
      return <MultiFileDiffViewer {...overlay} {...diffSettings} changes={view.changes} />;
    case 'terminal':
      return <TerminalViewer {...overlay} {...view} />;
    case 'json':
      return <JsonDataViewer {...overlay} {...view} errorLabel="Tool Failed" />;
    case 'mcp-summary':
      return <GenericToolViewer {...overlay} {...view} onOpenUrl={links.onOpenUrl} />;
    case 'document': {
      const { content, filePath, toolName: label } = view;
      if (label === 'WebSearch')
        return (
          <MarkdownDocumentViewer
            {...document}
            content={content}
            title={filePath}
            typeBadge={{ icon: Globe, label }}
          />
        );
      return (
        <MarkdownDocumentViewer
          {...document}
          content={content}
          filePath={filePath}
          errorLabel="Write Failed"
          typeBadge={{ icon: PenLine, label, variant: 'write' }}
        />
      );
    }
    case 'generic':
      return detectContentLanguage(view.content) === 'markdown' ? (
        <MarkdownDocumentViewer {...document} content={view.content} title={view.title} />
      ) : (
        <DocumentPreviewViewer {...overlay} {...view} />
      );
  }
}

/** The full-window view of the tool call that the user opened, if any. */
export function ChatToolOverlay({
  target,
  ...props
}: LinkHandlers & { target: ToolDetailTarget | null; onClose: () => void }) {
  const diffSettings = useDiffViewerSettings();
  return (
    <SectionErrorBoundary
      boundaryId={BOUNDARY_ID}
      variant="overlay"
      title="A preview overlay ran into a problem"
      description="Retry the overlay without interrupting the rest of the conversation."
      resetKeys={[target]}
      onError={errorBoundaryReporter(BOUNDARY_ID)}
      // The card covers the window, so a call that can never be drawn has to give the chat back.
      onReset={props.onClose}
    >
      {target && <ToolViewer target={target} diffSettings={diffSettings} {...props} />}
    </SectionErrorBoundary>
  );
}
