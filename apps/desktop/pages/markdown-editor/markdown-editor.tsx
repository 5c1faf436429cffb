import { lazy, Suspense, useRef, useState } from 'react';
import { errorBoundaryReporter } from '../telemetry/error-reporter';
import { cn } from '../ui/cn';
import { SectionErrorBoundary } from '../ui/section-error-boundary';
import type { LeftEditor, MarkdownEditorProps } from './markdown-editor-view';

const MarkdownEditorView = lazy(async () => ({
  default: (await import('./markdown-editor-view')).MarkdownEditorView,
}));

interface VersionedProps extends Omit<MarkdownEditorProps, 'left' | 'isOutdated' | 'onComposing'> {
  /** With another one the text is read anew, and a user who was in it stays there. */
  version: number;
}

/** Edits a markdown document as formatted text. The editor's library loads on first use. */
export function MarkdownEditor({ version, ...props }: VersionedProps) {
  const left = useRef<LeftEditor>(undefined);
  const [composedIn, setComposedIn] = useState<number>();
  const shown = composedIn ?? version;
  return (
    <SectionErrorBoundary
      key={shown}
      title="The editor ran into a problem"
      onError={errorBoundaryReporter('markdown-editor')}
    >
      <Suspense fallback={<div className={cn('min-h-25', props.className)} />}>
        <MarkdownEditorView
          {...props}
          left={left}
          isOutdated={shown !== version}
          onComposing={(isComposing) => setComposedIn(isComposing ? shown : undefined)}
        />
      </Suspense>
    </SectionErrorBoundary>
  );
}
