/*
 * Shows a document over the whole window, a .txt file as it stands and anything else as rendered
 * markdown. The window's platform actions are wrapped so that paths are resolved against the
 * document's folder, and the wrapped set serves the renderer, clicks on files and copying as HTML
 * alike.
 */
import { ListTodo } from 'lucide-react';
import { useMemo } from 'react';
import { PlatformActionsProvider, usePlatformActionsContext, withPlaces } from '../platform/platform-actions';
import { resolvePath } from '../platform/resolve-path';
import { markdownToHtml } from '../rich-content/markdown/copied-text';
import { MarkdownRenderer } from '../rich-content/markdown/markdown-renderer';
import { FullscreenOverlay } from '../rich-content/preview/fullscreen-overlay';
import type { PreviewTypeBadge } from '../rich-content/preview/preview-header-badge';
import { cn } from '../ui/cn';
import { errorBanner, type ViewerProps } from './viewer-props';

/**
 * Needs a folder named exactly "plans" at any depth: plans/q3/May.md matches, while myplans/May.md
 * and plans.md do not.
 */
const PLAN_FILE = /(^|[/\\])plans[/\\].*\.md$/;

/** Whether blanks set its figures below each other, as in a statement. They do so only where all letters are equally wide. */
const hasColumns = (text: string) =>
  text.split('\n').filter((line) => /\S(?: {3}|\t)\s*\S/.test(line)).length > 1;

interface MarkdownDocumentViewerProps extends ViewerProps {
  content: string;
  filePath?: string;
  /** For a document that is no file. */
  title?: string;
  typeBadge?: PreviewTypeBadge;
  errorLabel?: string;
  onOpenUrl?: (url: string) => void;
}

/**
 * Props not picked out here, such as isOpen, title and typeBadge, pass through the spread to the
 * overlay, which is why filePath is read from there.
 */
export function MarkdownDocumentViewer({
  content,
  error,
  errorLabel = 'Write Failed',
  onOpenUrl,
  ...overlay
}: MarkdownDocumentViewerProps) {
  const windowActions = usePlatformActionsContext();
  // Cuts the last name and the separator before it, of either kind: /home/ada/May.md gives
  // /home/ada. Without a path it stays undefined.
  const folder = overlay.filePath?.replace(/[\\/]?[^\\/]*$/, '');
  const actions = useMemo(
    // The pictures, tables and links of a document start in its folder.
    () => withPlaces(windowActions, (path) => resolvePath(folder, path)),
    [windowActions, folder],
  );
  // Ignores case, so May.TXT is plain too. A document without a path counts as markdown.
  const isPlain = /\.txt$/i.test(overlay.filePath ?? '');
  // The HTML for copying is passed as a function, so the conversion waits until it is called.
  // Plain text offers none, as its characters must not be read as markdown.
  return (
    <FullscreenOverlay
      {...overlay}
      accessibleTitle={overlay.filePath ?? overlay.title ?? 'Document'}
      copyContent={content}
      copyHtml={isPlain ? undefined : () => markdownToHtml(content, actions.onReadFile)}
      error={errorBanner(errorLabel, error)}
    >
      <div className="px-6 py-2">
        <article className="mx-auto max-w-[960px] overflow-hidden rounded-2xl bg-card shadow-floating">
          {PLAN_FILE.test(overlay.filePath ?? '') && (
            <div className="flex items-center gap-2 border-b bg-success-5 px-4 py-2.5 font-medium text-success-text">
              <ListTodo className="size-3.5" />
              Plan
            </div>
          )}
          {isPlain ? (
            <p
              dir="auto"
              className={cn(
                'wrap-anywhere whitespace-pre-wrap px-10 py-8',
                hasColumns(content) ? 'font-mono text-sm' : 'text-base',
              )}
            >
              {content}
            </p>
          ) : (
            <PlatformActionsProvider actions={actions}>
              <MarkdownRenderer
                className="px-10 py-8 text-base"
                collapsible
                hideFirstMermaidExpand={false}
                onUrlClick={onOpenUrl}
                onFileClick={actions.onOpenFile}
              >
                {content}
              </MarkdownRenderer>
            </PlatformActionsProvider>
          )}
        </article>
      </div>
    </FullscreenOverlay>
  );
}
