/*
 * Follows an install plan that finishes after its form is gone and the user has changed workspace.
 * The notice must lead back to the workspace the plan was made for.
 */
import { ok } from '@ostral/contract/envelope';
import { act, screen } from '@testing-library/react';
import { type Action, toast } from 'sonner';
import { expect, test } from 'vitest';
import { useLocation } from '../../routes/navigation';
import { heldAnswer, installMainProcess } from '../../stores/main-process.fixture';
import { getWorkspaceId, useWorkspaceStore } from '../../stores/workspace/workspace-state';
import { render } from '../../ui/render.fixture';
import { GithubRepoForm } from './github-repo-form';

test('an install plan is reviewed in its own workspace, also once the user has gone on to another', async () => {
  // The answer is held back so that the test can unmount the form and switch workspace while the
  // request is still open.
  const planning = heldAnswer();
  installMainProcess(
    {
      'localMcp.previewTrustedGithubInstall': planning.answer,
      'sessions.bootstrap': () => ok({ sessions: [], drafts: {} }),
    },
    {
      onLocalMcpTrustedGithubPlannerStream: () => () => {},
      switchWorkspace: async (workspaceId) => ({ workspaceId, route: '/home' }),
    },
  );
  useWorkspaceStore.setState({ workspaceId: 'one' });
  const { user, unmount } = render(<GithubRepoForm workspaceId="one" disabled={false} />);
  await user.type(screen.getByRole('textbox'), 'owner/repo');
  await user.click(screen.getByRole('button', { name: 'Plan install' }));
  unmount();
  useWorkspaceStore.setState({ workspaceId: 'two' });
  // The form is unmounted by now, so the result is announced in a toast instead.
  await act(() => planning.release(ok({ workspaceId: 'one', installId: 'plan' })));
  const [notice] = toast.getToasts();
  // The handler ignores its event, so none has to be built.
  if (notice && 'action' in notice) (notice.action as Action).onClick(undefined as never);
  // Showing the other workspace is asynchronous, so the route is polled until it arrives.
  await expect.poll(() => useLocation.getState().route).toBe('/settings/mcp-servers');
  expect(getWorkspaceId()).toBe('one');
});
