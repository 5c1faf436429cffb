/*
 * Holds the state of one review at a time, from preparing a preview to applying it, and hands the
 * page both the state and the actions. Finished install plans come in from a shared store and open
 * by themselves once no review is open or running.
 */
import type { LocalMcpPatchPreview } from '@ostral/core/local-mcp/change-review';
import type { LocalMcpServerEntry } from '@ostral/core/local-mcp/server-records';
import { useEffect, useState } from 'react';
import { getUserErrorMessage } from '../../bridge-client/errors';
import { appToast } from '../../ui/app-toast';
import { applyDraft, type LocalMcpChangeDraft, type PreviewableDraft, previewDraft } from './change-draft';
import { forgetFinishedPlan, useFinishedPlans } from './finished-plans';

interface ReviewState {
  /** The add dialog is open. */
  adding: boolean;
  /** The review dialog is open while there is one. */
  draft: LocalMcpChangeDraft | null;
  /**
   * Null while a migration is prepared and after a preparation failed.
   */
  preview: LocalMcpPatchPreview | null;
  error: string | null;
  busy: boolean;
}

export type ChangeReview = ReturnType<typeof useChangeReview>;

const CLOSED: ReviewState = { adding: false, draft: null, preview: null, error: null, busy: false };

/** The way from picking a change, through its review, to its approval. */
export function useChangeReview(workspaceId: string, refresh: () => Promise<void>) {
  const [state, setState] = useState(CLOSED);
  // Merges into the latest state, because prepare and apply call it again after an await.
  const update = (change: Partial<ReviewState>) => setState((current) => ({ ...current, ...change }));

  /** A failed add stays in the add dialog. Any other failure opens the review dialog, which offers a retry. */
  async function prepare(draft: PreviewableDraft) {
    // Only a migration opens its dialog before the preview is there.
    update({ busy: true, error: null, ...(draft.kind === 'migration' && { draft }) });
    try {
      setState({ ...CLOSED, draft, preview: await previewDraft(workspaceId, draft) });
    } catch (error) {
      // Drafts with a server are removals and migrations; the others leave draft as it was.
      update({ busy: false, error: getUserErrorMessage(error), ...('server' in draft && { draft }) });
    }
  }

  // Busy counts too: a removal being prepared has no draft yet.
  const isFree = !state.draft && !state.busy;
  const plan = useFinishedPlans(({ plans }) =>
    plans.find((candidate) => candidate.workspaceId === workspaceId),
  );
  useEffect(() => {
    if (!plan || !isFree) return;
    // The plan is both the draft's content and its preview. Setting a draft ends isFree, so a
    // second plan waits its turn.
    setState({ ...CLOSED, draft: { kind: 'github', review: plan }, preview: plan });
    forgetFinishedPlan(plan);
  }, [plan, isFree]);

  async function apply(inputs: Record<string, string>) {
    if (!state.draft || !state.preview) return;
    update({ busy: true, error: null });
    try {
      // The list is refreshed after a failure too, and before the toast.
      appToast.success(await applyDraft(state.draft, state.preview, inputs).finally(refresh));
      setState(CLOSED);
    } catch (error) {
      // Draft and preview stay, so the user can try again.
      update({ busy: false, error: getUserErrorMessage(error) });
    }
  }

  return {
    ...state,
    prepare,
    apply,
    reviewRemoval: (server: LocalMcpServerEntry) => void prepare({ kind: 'removal', server }),
    reviewMigration: (server: LocalMcpServerEntry) => void prepare({ kind: 'migration', server }),
    openAdd: () => setState({ ...CLOSED, adding: true }),
    // Reads busy from the latest state, so a running change cannot be dismissed.
    close: () => setState((current) => (current.busy ? current : CLOSED)),
  };
}
