/*
 * Shows the review of one drafted change in a modal dialog and lets the user approve it, go back
 * or retry. The draft's kind picks the wording, and whether a preview exists picks the body: facts
 * with an approve button, or a progress and error view for drafts that can be prepared again. All
 * calls go through the review object from useChangeReview, which owns busy, error and preview;
 * only the values typed for an install plan live here. The dialog has no open state of its own, so
 * its owner shows and hides it by mounting it.
 */
import type { LocalMcpPatchPreview } from '@ostral/core/local-mcp/change-review';
import type { LocalMcpServerEntry } from '@ostral/core/local-mcp/server-records';
import { useState } from 'react';
import { Button } from '../../ui/button';
import {
  Dialog,
  DialogDescription,
  DialogFooter,
  DialogHeader,
  DialogPanel,
  DialogTitle,
} from '../../ui/dialog';
import { Spinner } from '../../ui/spinner';
import { ErrorLine } from '../error-line';
import type { LocalMcpChangeDraft, PreviewableDraft } from './change-draft';
import { InstallPlanFacts } from './install-plan-facts';
import { ReviewFacts } from './review-facts';
import type { ChangeReview } from './use-change-review';

/**
 * Starter and hosted drafts share these texts, and their shape is the type that the other kinds
 * have to match.
 */
const ADD_TEXTS = {
  title: 'Review connection',
  description: 'See what this connection runs and reaches before you add it.',
  approve: 'Add connection',
};

/**
 * Keyed by every draft kind, so a new kind does not compile until it has texts.
 */
const TEXTS: Record<LocalMcpChangeDraft['kind'], typeof ADD_TEXTS> = {
  starter: ADD_TEXTS,
  hosted: ADD_TEXTS,
  github: {
    title: 'Review GitHub install',
    description:
      'These commands run on this device, in a checkout of the pinned commit. If they fail, Claude may revise and rerun them twice.',
    approve: 'Install and add',
  },
  removal: {
    title: 'Remove connection',
    description:
      'Agents lose its tools, and its credentials are deleted, also from the backups of the config file.',
    approve: 'Remove connection',
  },
  migration: {
    title: 'Migrate credentials',
    description: 'Move plaintext credentials into Ostral credentials.',
    approve: 'Migrate credentials',
  },
};

/**
 * The draft type is a parameter so that MissingPreview can demand a draft that prepare accepts,
 * which rules out GitHub plans.
 */
interface ReviewProps<Draft = LocalMcpChangeDraft> {
  draft: Draft;
  review: ChangeReview;
}

interface ReviewDialogProps extends ReviewProps {
  /** The servers as they are listed now. */
  servers: readonly LocalMcpServerEntry[];
}

function PreviewToApprove({
  draft,
  review,
  servers,
  preview,
}: ReviewDialogProps & { preview: LocalMcpPatchPreview }) {
  // Busy lasts until the refresh after an apply has settled. That refresh may already list the new
  // server, so wasAdded has to wait for busy to clear.
  const { busy } = review;
  // Other kinds ask for nothing, which leaves inputs as an empty object.
  const requiredInputs = draft.kind === 'github' ? draft.review.plan.requiredInputs : [];
  // Seeded once, on mount, with an empty string per input id: a plan that asks for "token" starts
  // as { token: '' }. The ids have to be there from the start, because canApply looks only at the
  // values in this object.
  const [inputs, setInputs] = useState(() => Object.fromEntries(requiredInputs.map(({ id }) => [id, ''])));
  // With no inputs, every() is true, so only busy and hasChanges count. With { token: '  ' } the
  // trimmed value is empty and the button stays disabled. The trimming is for this test only:
  // apply gets the values as typed.
  const canApply = !busy && preview.hasChanges && Object.values(inputs).every((value) => value.trim());
  const isAdd = preview.operation === 'add';
  // An add whose health check failed is in the file all the same: it is finished from its row, and not added again.
  const wasAdded = isAdd && !busy && servers.some(({ key }) => key === preview.key);
  return (
    <>
      <div className="-mx-5 min-h-0 overflow-y-auto border-y px-5 py-4">
        <ReviewFacts draft={draft} preview={preview}>
          {draft.kind === 'github' && (
            <InstallPlanFacts
              review={draft.review}
              inputs={inputs}
              busy={busy}
              onInputChange={(id, value) => setInputs({ ...inputs, [id]: value })}
            />
          )}
        </ReviewFacts>
      </div>
      <ErrorLine message={review.error} />
      <DialogFooter>
        {wasAdded ? (
          <Button onClick={review.close}>Finish setup in the list</Button>
        ) : (
          <>
            <Button variant="outline" disabled={busy} onClick={isAdd ? review.openAdd : review.close}>
              {isAdd ? 'Back' : 'Cancel'}
            </Button>
            <Button
              variant={draft.kind === 'removal' ? 'destructive' : 'default'}
              disabled={!canApply}
              onClick={() => void review.apply(inputs)}
            >
              {busy && <Spinner />}
              {busy ? 'Applying' : TEXTS[draft.kind].approve}
            </Button>
          </>
        )}
      </DialogFooter>
    </>
  );
}

/** A migration that is being prepared, or a removal or migration that could not be. */
function MissingPreview({ draft, review }: ReviewProps<PreviewableDraft>) {
  // A retry clears the error first. A migration then shows its spinner again, while a removal
  // keeps its button, disabled and reading "Reviewing".
  const { busy, error } = review;
  // The hook stores a migration draft before its preview is ready, so a migration with no error
  // here is still being prepared. A removal draft gets here only after a failure and so never
  // counts as preparing.
  const isPreparingMigration = draft.kind === 'migration' && !error;
  return (
    <>
      {isPreparingMigration && (
        <p role="status" className="flex items-center gap-2 text-muted-foreground">
          <Spinner />
          Preparing credential migration
        </p>
      )}
      <ErrorLine message={error} />
      <DialogFooter>
        <Button variant="outline" disabled={busy} onClick={review.close}>
          Close
        </Button>
        {!isPreparingMigration && (
          <Button disabled={busy} onClick={() => void review.prepare(draft)}>
            {busy ? 'Reviewing' : 'Retry'}
          </Button>
        )}
      </DialogFooter>
    </>
  );
}

export function LocalMcpChangeReviewDialog({ draft, review, servers }: ReviewDialogProps) {
  // A GitHub draft is set together with its preview, so neither body needs to handle one that
  // lacks it.
  const { preview } = review;
  const { title, description } = TEXTS[draft.kind];
  // Escape or a click outside also ends in review.close, which ignores the request while busy, in
  // line with the hidden close button.
  return (
    <Dialog open onOpenChange={review.close}>
      <DialogPanel showCloseButton={!review.busy} className="max-w-2xl">
        <DialogHeader>
          <DialogTitle>{title}</DialogTitle>
          <DialogDescription>
            {!preview && draft.kind === 'removal'
              ? 'Ostral could not prepare this config change.'
              : description}
          </DialogDescription>
        </DialogHeader>
        {preview && <PreviewToApprove draft={draft} review={review} servers={servers} preview={preview} />}
        {!preview && draft.kind !== 'github' && <MissingPreview draft={draft} review={review} />}
      </DialogPanel>
    </Dialog>
  );
}
