/*
 * Asks the main process for an install plan for a GitHub repository and shows the planner's output
 * while it works. Each submission makes a token, sends it with the request and accepts only stream
 * events that carry it. The finished plan goes to `keepFinishedPlan`, not to a callback, so the
 * request can outlive the form. If the form is gone by then, toasts report the outcome.
 */
import { type FormEvent, useEffect, useId, useRef, useState } from 'react';
import { getUserErrorMessage } from '../../bridge-client/errors';
import { ipcClient } from '../../bridge-client/ipc-client';
import { rpc } from '../../bridge-client/requests';
import { workspaceStore } from '../../stores/workspace/workspace-store';
import { appToast, TO_BE_READ } from '../../ui/app-toast';
import { Button } from '../../ui/button';
import { Label } from '../../ui/label';
import { TextInput } from '../../ui/text-input';
import { ErrorLine } from '../error-line';
import { keepFinishedPlan } from '../review/finished-plans';
import { type PlannerOutput, withPlannerEvent } from './planner-output';
import { TrustedGithubPlannerProgress } from './planner-progress';

export function GithubRepoForm({ workspaceId, disabled }: { workspaceId: string; disabled: boolean }) {
  const fieldId = useId();
  // React sets this to null on unmount, which is how `submit` learns after its wait whether the
  // form is still there.
  const form = useRef<HTMLFormElement>(null);
  // A ref, because the subscription below is made once and would go on seeing the first value of a
  // state.
  const token = useRef('');
  const [repo, setRepo] = useState('');
  const [error, setError] = useState<string | null>(null);
  /** There is some while a review is being planned. */
  const [output, setOutput] = useState<PlannerOutput | null>(null);

  useEffect(
    () =>
      ipcClient.onLocalMcpTrustedGithubPlannerStream((event) => {
        // Events of an earlier run are dropped here. A late one of this run changes nothing, as
        // `output` is null again and stays so.
        if (event.token === token.current)
          setOutput((current) => current && withPlannerEvent(current, event));
      }),
    [],
  );

  async function submit(event: FormEvent) {
    event.preventDefault();
    // The token must be in place before the request goes out, or the first events would not match
    // it.
    token.current = crypto.randomUUID();
    setError(null);
    // Empty output still counts as planning: from here the field is read-only and the button
    // disabled, so `repo` cannot change under the request.
    setOutput({ text: '' });
    try {
      const plan = await rpc('localMcp.previewTrustedGithubInstall', {
        workspaceId,
        targetScope: 'workspace',
        repo,
        plannerStreamToken: token.current,
      });
      // With the form gone, the toast's button leads to the settings page of `workspaceId`, the
      // workspace the form was made for, whichever is shown by then.
      if (!form.current)
        appToast(`The install plan for ${repo} is ready`, {
          ...TO_BE_READ,
          action: {
            label: 'Review',
            onClick: () =>
              void workspaceStore.show(workspaceId, { kind: 'settings-subpage', subpage: 'mcp-servers' }),
          },
        });
      // The plan is kept in both cases, whether or not a toast was shown.
      keepFinishedPlan(plan);
    } catch (failure) {
      const message = getUserErrorMessage(failure);
      // The dialog may have been closed while the planner worked.
      if (form.current) setError(message);
      else appToast.error(`Could not review ${repo}`, { description: message });
    }
    // Reached after success and failure alike, since the catch does not throw again; this unlocks
    // the form.
    setOutput(null);
  }

  return (
    <>
      <form ref={form} className="flex flex-col gap-2" onSubmit={(event) => void submit(event)}>
        <Label htmlFor={fieldId}>Public GitHub repository</Label>
        <div className="flex gap-2">
          <TextInput
            id={fieldId}
            placeholder="owner/repo"
            autoComplete="off"
            spellCheck={false}
            readOnly={output !== null}
            value={repo}
            onChange={(event) => setRepo(event.target.value)}
          />
          <Button type="submit" variant="outline" disabled={disabled || output !== null || !repo.trim()}>
            Plan install
          </Button>
        </div>
        <p className="text-muted-foreground text-xs">
          Ostral pins the latest commit and Claude writes an install plan. Nothing runs until you approve it.
        </p>
      </form>
      {output && <TrustedGithubPlannerProgress output={output} requestedRepo={repo} />}
      <ErrorLine message={error} />
    </>
  );
}
