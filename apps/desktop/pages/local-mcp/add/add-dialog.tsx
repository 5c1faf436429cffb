/*
 * Offers three ways to name an MCP server and shows one form at a time. The starter and hosted
 * forms hand their choice to `review.prepare`, and the dialog shows that review's error below
 * them. The repository form is given no review: it requests its install plan and shows its errors
 * itself.
 */
import { useState } from 'react';
import { Dialog, DialogDescription, DialogHeader, DialogPanel, DialogTitle } from '../../ui/dialog';
import { SegmentedControl } from '../../ui/segmented-control';
import { ErrorLine } from '../error-line';
import type { ChangeReview } from '../review/use-change-review';
import { GithubRepoForm } from './github-repo-form';
import { HostedUrlForm } from './hosted-url-form';
import { StarterPicker } from './starter-picker';

/**
 * `as const` keeps the values as literals, from which the type of the `source` state is taken. A
 * new entry also needs its own panel below.
 */
const SOURCES = [
  { value: 'starter', label: 'Starters' },
  { value: 'hosted', label: 'Hosted URL' },
  { value: 'github', label: 'GitHub repo' },
] as const;

/** Whatever is picked here only starts a review. */
export function AddLocalMcpDialog({ workspaceId, review }: { workspaceId: string; review: ChangeReview }) {
  const [source, setSource] = useState<(typeof SOURCES)[number]['value']>('starter');
  // While a review is being prepared, `busy` disables the forms and takes away the close button.
  const { busy, prepare } = review;
  // The dialog is open for as long as it is mounted. Closing it only calls `review.close`, so the
  // owner has to stop rendering it.
  return (
    <Dialog open onOpenChange={review.close}>
      <DialogPanel showCloseButton={!busy} className="h-150 max-w-2xl">
        <DialogHeader>
          <DialogTitle>Add connection</DialogTitle>
          <DialogDescription>
            Give agents the tools of an MCP server. You review it before it is added.
          </DialogDescription>
        </DialogHeader>
        <SegmentedControl aria-label="Source" value={source} onValueChange={setSource} options={SOURCES} />
        {/* All three stay mounted: what was typed, and a plan that is being written, outlive a look at another. */}
        <div hidden={source !== 'starter'} className="flex min-h-0 flex-1 flex-col gap-3">
          <StarterPicker disabled={busy} onReview={(starter) => void prepare({ kind: 'starter', starter })} />
        </div>
        <div hidden={source !== 'hosted'} className="flex flex-1 flex-col gap-4">
          <HostedUrlForm
            workspaceId={workspaceId}
            disabled={busy}
            onReview={(candidate) => void prepare({ kind: 'hosted', candidate })}
          />
        </div>
        <div hidden={source !== 'github'} className="flex flex-1 flex-col gap-4">
          <GithubRepoForm workspaceId={workspaceId} disabled={busy} />
        </div>
        <ErrorLine message={review.error} />
      </DialogPanel>
    </Dialog>
  );
}
