/*
 * Shows how far a running planner has got: the repository, the end of its output, and its prompt
 * once there is one. It keeps no state and renders what the folded output holds. The outer box is
 * announced politely, while the output inside it is not, since streamed text would otherwise be
 * read out as it changes.
 */
import { Spinner } from '../../ui/spinner';
import { OutputBox } from '../facts';
import type { PlannerOutput } from './planner-output';

export function TrustedGithubPlannerProgress({
  output: { text, repo, prompt },
  requestedRepo,
}: {
  output: PlannerOutput;
  /**
   * Named only while the output has no repo yet; after that the full name and the first 12
   * characters of the commit hash replace it.
   */
  requestedRepo: string;
}) {
  return (
    <div role="status" aria-live="polite" className="flex flex-col gap-3 rounded-xl border p-3">
      <div>
        <p className="flex items-center gap-2 font-medium">
          <Spinner />
          Building install review
        </p>
        <p className="text-muted-foreground text-xs leading-normal">
          {repo
            ? `Pinned ${repo.fullName}@${repo.commitSha.slice(0, 12)}. Claude is checking commands, inputs, and safety notes.`
            : `Claude is preparing to review ${requestedRepo}.`}
        </p>
      </div>
      <div aria-live="off" className="flex flex-col gap-1">
        <p className="font-medium text-xs">Live planner output</p>
        {/* A reversed column keeps the end of the text in view as it grows. */}
        <OutputBox className="flex max-h-40 flex-col-reverse">
          <span>{text.trim() || 'Waiting for Claude planner output...'}</span>
        </OutputBox>
      </div>
      {prompt && (
        <details>
          <summary className="focus-ring w-fit rounded-md text-muted-foreground text-xs">Show prompt</summary>
          <OutputBox className="mt-2">{prompt}</OutputBox>
        </details>
      )}
    </div>
  );
}
