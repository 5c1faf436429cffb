/*
 * Wraps the editor's view in a lazy import, a placeholder for the time it loads and an error
 * boundary.
 */
import { lazy, Suspense } from 'react';
import { errorBoundaryReporter } from '../telemetry/error-reporter';
import { cn } from '../ui/cn';
import { SectionErrorBoundary } from '../ui/section-error-boundary';
import type { MarkdownEditorProps } from './markdown-editor-view';

const MarkdownEditorView = lazy(async () => ({
  default: (await import('./markdown-editor-view')).MarkdownEditorView,
}));

/** Edits a markdown document as formatted text. The editor's library loads on first use. */
export function MarkdownEditor(props: MarkdownEditorProps) {
  // The boundary stands outside Suspense, so it gets a failed import as well as an error that the
  // view throws for content it cannot take.
  return (
    <SectionErrorBoundary
      resetKeys={[props.version]}
      title="The editor ran into a problem"
      onError={errorBoundaryReporter('markdown-editor')}
    >
      <Suspense fallback={<div className={cn('min-h-25', props.className)} />}>
        <MarkdownEditorView {...props} />
      </Suspense>
    </SectionErrorBoundary>
  );
}
