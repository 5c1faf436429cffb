import { useCallback } from 'react';
import { MarkdownEditor } from '../markdown-editor/markdown-editor';
import { ErrorState } from '../ui/error-state';
import { PageBody } from '../ui/page-column';
import { useFlushOnLeave } from '../ui/use-flush-on-leave';
import type { MemoryDraft } from './memory-draft';
import { useLoaded } from './use-loaded';

/** Key it by the memory: the editor reads its text once, so that reloads of the list never restart it. */
export function MemoryBody({ draft, readOnly }: { draft: MemoryDraft; readOnly?: boolean }) {
  const { data: content, error, reload } = useLoaded(useCallback(() => draft.open(), [draft]));

  useFlushOnLeave(useCallback(() => draft.flush(), [draft]));

  // An empty editor in its place would save over the real text at the first keystroke.
  if (error) return <ErrorState title="Could not read this memory" description={error} onRetry={reload} />;
  if (content === undefined) return <p className="px-6 py-4 text-muted-foreground">Loading…</p>;
  return (
    <PageBody className="mx-0">
      {readOnly ? (
        <pre className="wrap-anywhere select-text whitespace-pre-wrap rounded-lg border p-3 font-mono text-xs">
          {content}
        </pre>
      ) : (
        // A window that is about to close takes the focus away first.
        <div className="contents" onBlurCapture={() => draft.flush()}>
          <MarkdownEditor
            className="text-base"
            initialContent={content}
            onChange={(text) => draft.edit(text)}
          />
        </div>
      )}
    </PageBody>
  );
}
