import type { LocalMcpPatchPreview } from '@ostral/core/local-mcp/change-review';
import type { LocalMcpServerEntry } from '@ostral/core/local-mcp/server-records';
import { useState } from 'react';
import { getUserErrorMessage } from '../../bridge-client/errors';
import { rpc } from '../../bridge-client/requests';
import { appToast } from '../../ui/app-toast';
import { applyDraft, type LocalMcpChangeDraft, type PreviewableDraft, previewDraft } from './change-draft';

interface ReviewState {
  /** The add dialog is open. */
  adding: boolean;
  /** The review dialog is open while there is one. */
  draft: LocalMcpChangeDraft | null;
  preview: LocalMcpPatchPreview | null;
  error: string | null;
  busy: boolean;
}

export type ChangeReview = ReturnType<typeof useChangeReview>;

const CLOSED: ReviewState = { adding: false, draft: null, preview: null, error: null, busy: false };

/** The way from picking a change, through its review, to its approval. */
export function useChangeReview(workspaceId: string, refresh: () => Promise<void>) {
  const [state, setState] = useState(CLOSED);
  const update = (change: Partial<ReviewState>) => setState((current) => ({ ...current, ...change }));

  /** A failed add stays in the add dialog. Any other failure opens the review dialog, which offers a retry. */
  async function prepare(draft: PreviewableDraft) {
    update({ busy: true, error: null, ...(draft.kind === 'migration' && { draft }) });
    try {
      setState({ ...CLOSED, draft, preview: await previewDraft(workspaceId, draft) });
    } catch (error) {
      update({ busy: false, error: getUserErrorMessage(error), ...('server' in draft && { draft }) });
    }
  }

  /** Takes minutes, so it is not `busy`: the add dialog may be closed meanwhile. Rejects with the sentence to show. */
  async function reviewGithubRepo(repo: string, plannerStreamToken: string) {
    update({ error: null });
    const request = { workspaceId, targetScope: 'workspace', repo, plannerStreamToken } as const;
    const review = await rpc('localMcp.previewTrustedGithubInstall', request);
    // It must not take the place of another review under the user's hand.
    setState((current) =>
      current.draft || current.busy
        ? current
        : { ...CLOSED, draft: { kind: 'github', review }, preview: review },
    );
  }

  async function apply(inputs: Record<string, string>) {
    if (!state.draft || !state.preview) return;
    update({ busy: true, error: null });
    try {
      appToast.success(await applyDraft(state.draft, state.preview, inputs).finally(refresh));
      setState(CLOSED);
    } catch (error) {
      update({ busy: false, error: getUserErrorMessage(error) });
    }
  }

  return {
    ...state,
    prepare,
    reviewGithubRepo,
    apply,
    reviewRemoval: (server: LocalMcpServerEntry) => void prepare({ kind: 'removal', server }),
    reviewMigration: (server: LocalMcpServerEntry) => void prepare({ kind: 'migration', server }),
    openAdd: () => setState({ ...CLOSED, adding: true }),
    close: () => setState((current) => (current.busy ? current : CLOSED)),
  };
}
