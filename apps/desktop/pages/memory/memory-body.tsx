import { useCallback, useEffect, useRef } from 'react';
import { useStore } from 'zustand';
import { ipcClient } from '../bridge-client/ipc-client';
import { MarkdownEditor } from '../markdown-editor/markdown-editor';
import { useSidebarMemoryFiles } from '../sidebar/pins/memory-files';
import { unsubscribeAll } from '../stores/subscriptions';
import { ErrorState } from '../ui/error-state';
import { PageBody } from '../ui/page-column';
import { useFlushOnLeave } from '../ui/use-flush-on-leave';
import type { MemoryDraft } from './memory-draft';
import { useLoaded } from './use-loaded';

/** Key it by the memory: the editor stays when the list is loaded again, and takes over what was changed elsewhere. */
export function MemoryBody({ draft, readOnly }: { draft: MemoryDraft; readOnly?: boolean }) {
  const { data, error, reload } = useLoaded(useCallback(() => draft.open(), [draft]));
  const { text = '', version } = useStore(draft.opened);

  useEffect(() => {
    const refresh = () => draft.refresh();
    window.addEventListener('focus', refresh);
    return unsubscribeAll(
      () => window.removeEventListener('focus', refresh),
      // Listed anew after each turn of an agent.
      useSidebarMemoryFiles.subscribe(refresh),
      ipcClient.onTeamMemoriesChanged(refresh),
    );
  }, [draft]);
  useFlushOnLeave(useCallback(() => draft.flush(), [draft]));

  const box = useRef<HTMLDivElement>(null);
  /** The user goes on in the text of a memory that they have just named. */
  function startNewText(): void {
    const words = draft.typedOn?.();
    if (words === undefined) return;
    draft.typedOn = undefined;
    box.current?.querySelector<HTMLElement>('[role="textbox"]')?.focus();
    if (words) document.execCommand('insertText', false, words);
  }

  // An empty editor in its place would save over the real text at the first keystroke.
  if (error) return <ErrorState title="Could not read this memory" description={error} onRetry={reload} />;
  if (data === undefined) return <p className="px-6 py-4 text-muted-foreground">Loading…</p>;

  return (
    <PageBody className="mx-0">
      {readOnly ? (
        <pre className="wrap-anywhere select-text whitespace-pre-wrap rounded-lg border p-3 font-mono text-xs">
          {text}
        </pre>
      ) : (
        // A window that is about to close takes the focus away first.
        <div ref={box} className="contents" onBlurCapture={() => void draft.flush()}>
          <MarkdownEditor
            version={version}
            // The blank sheet below the text belongs to it: whoever clicks there goes on at its end.
            className="min-h-[calc(100dvh-12rem)] text-base *:min-h-[inherit]"
            content={text}
            onShown={startNewText}
            onChange={(markdown) => draft.edit(markdown)}
          />
        </div>
      )}
    </PageBody>
  );
}
