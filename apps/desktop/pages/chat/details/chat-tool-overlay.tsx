/*
 * Shows the tool call that the user opened in a viewer that fills the window. The target is
 * resolved to a view, and the type of that view picks the viewer, with the content and the file's
 * kind deciding where one type covers several cases. The parent holds the target, so closing only
 * calls back and the viewer goes when the target turns null. Platform actions are rebound to the
 * session on the way down, so the viewer has to be drawn inside the provider that carries them.
 */
import { classifyFile } from '@ostral/core/files/file-classification';
import { Globe, PenLine } from 'lucide-react';
import { useMemo } from 'react';
import { PlatformActionsProvider, usePlatformActionsContext } from '../../platform/platform-actions';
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
import { withSessionFileActions } from '../session-file-actions';
import { useDiffViewerSettings } from './use-diff-viewer-settings';

/**
 * Shared by the boundary and its error reporter, so that both name the same place.
 */
const BOUNDARY_ID = 'chat-display-overlays';

interface ToolViewerProps {
  target: ToolDetailTarget;
  diffSettings: ReturnType<typeof useDiffViewerSettings>;
  onClose: () => void;
}

function ToolViewer({ target, diffSettings, onClose }: ToolViewerProps) {
  // Kept until the target changes, so a switch of the diff settings draws again with the same view
  // object.
  const view = useMemo(() => resolveToolDetailView(target), [target]);
  // These are the session's actions from the provider in ChatToolOverlay, not the window's own.
  const { onReadFileDataUrl, onOpenUrl } = usePlatformActionsContext();
  // A viewer is mounted only while there is a target, so it is open for as long as it exists.
  const overlay = { isOpen: true, onClose };
  // The base for the Markdown viewers. Props written after the spread win, which is how a written
  // document replaces the error label.
  const document = { ...overlay, onOpenUrl, error: view.error, errorLabel: 'Tool Failed' };
  switch (view.type) {
    case 'code':
      // The agent was shown the picture, so there is no text.
      if (onReadFileDataUrl && !view.content && classifyFile(view.filePath) === 'image')
        return <ImagePreviewOverlay {...overlay} filePath={view.filePath} loadDataUrl={onReadFileDataUrl} />;
      // A picture also ends up here if the platform cannot read files as data URLs, or if the call
      // did return text.
      return <CodeFileViewer {...overlay} {...view} />;
    case 'multi-diff':
      // The settings come with their change callback, so a switch made in the viewer goes back to
      // the hook that saves it.
      return <MultiFileDiffViewer {...overlay} {...diffSettings} changes={view.changes} />;
    case 'terminal':
      return <TerminalViewer {...overlay} {...view} />;
    case 'json':
      return <JsonDataViewer {...overlay} {...view} errorLabel="Tool Failed" />;
    case 'mcp-summary':
      return <GenericToolViewer {...overlay} {...view} onOpenUrl={onOpenUrl} />;
    case 'document': {
      const { content, filePath, toolName: label } = view;
      // A search has no file behind it, so its `filePath` is shown as a plain title. Any other
      // document is treated as a written file.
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
      // The text itself decides: what is detected as Markdown is rendered, and the rest goes to
      // the plain preview.
      return detectContentLanguage(view.content) === 'markdown' ? (
        <MarkdownDocumentViewer {...document} content={view.content} title={view.title} />
      ) : (
        <DocumentPreviewViewer {...overlay} {...view} />
      );
  }
}

interface ChatToolOverlayProps {
  sessionId: string;
  target: ToolDetailTarget | null;
  onClose: () => void;
}

/** The full-window view of the tool call that the user opened, if any. */
export function ChatToolOverlay({ sessionId, target, onClose }: ChatToolOverlayProps) {
  // Read here and not in ToolViewer, which is mounted anew for each opening and would start from
  // the defaults each time.
  const diffSettings = useDiffViewerSettings();
  const windowActions = usePlatformActionsContext();
  // The agent may name a file by its place in the working directory.
  const actions = useMemo(() => withSessionFileActions(windowActions, sessionId), [windowActions, sessionId]);
  return (
    <SectionErrorBoundary
      boundaryId={BOUNDARY_ID}
      variant="overlay"
      title="A preview overlay ran into a problem"
      description="Retry the overlay without interrupting the rest of the conversation."
      resetKeys={[target]}
      onError={errorBoundaryReporter(BOUNDARY_ID)}
      // The card covers the window, so a call that can never be drawn has to give the chat back.
      onReset={onClose}
    >
      {target && (
        <PlatformActionsProvider actions={actions}>
          <ToolViewer target={target} diffSettings={diffSettings} onClose={onClose} />
        </PlatformActionsProvider>
      )}
    </SectionErrorBoundary>
  );
}
