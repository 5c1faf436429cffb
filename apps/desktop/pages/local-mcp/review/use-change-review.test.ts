/*
 * Checks when useChangeReview opens a finished install plan: not over another review, but as soon
 * as that one closes, or when the page is next mounted. The plans go through the real shared
 * store.
 */
import type { TrustedGithubInstallReview } from '@ostral/core/local-mcp/github-install';
import type { LocalMcpServerEntry } from '@ostral/core/local-mcp/server-records';
import { act, renderHook } from '@testing-library/react';
import { expect, test } from 'vitest';
import { installMainProcess } from '../../stores/main-process.fixture';
import { keepFinishedPlan } from './finished-plans';
import { useChangeReview } from './use-change-review';

test('a finished install plan waits for the end of another review, and for a page that was left', async () => {
  installMainProcess();
  const open = () => renderHook(() => useChangeReview('w', async () => {}));
  const finish = (installId: string) =>
    act(() => keepFinishedPlan({ workspaceId: 'w', installId } as TrustedGithubInstallReview));
  const page = open();
  // The async act lets the preview settle, so the removal is open before the plan arrives.
  await act(async () => page.result.current.reviewRemoval({ key: 'notes' } as LocalMcpServerEntry));
  finish('first');
  expect(page.result.current.draft).toMatchObject({ kind: 'removal' });
  act(() => page.result.current.close());
  expect(page.result.current.draft).toMatchObject({ kind: 'github', review: { installId: 'first' } });

  page.unmount();
  // No hook is mounted now, so only the store can hold this plan.
  finish('second');
  expect(open().result.current.draft).toMatchObject({ review: { installId: 'second' } });
});
