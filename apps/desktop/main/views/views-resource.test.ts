/*
 * Saves a list of views and reads it back, with a malformed update in between that must leave it
 * untouched.
 */
import { setUpWorkspace } from '@ostral/shared/workspaces/workspace.fixture';
import { expect, test, vi } from 'vitest';
import { createViewsHandler } from './views-resource';

test('a list replaces the saved views, and nothing else does', async () => {
  setUpWorkspace();
  const handler = createViewsHandler({ broadcastInvalidation: vi.fn() });
  const base = { workspaceId: 'w1', __windowWebContentsId: 1 };
  const views = [{ id: 'view-a', name: 'A', expression: 'hasUnread == true' }];
  await handler.update({ ...base, views });
  // Rejects instead of answering with an error, because the params are parsed before `answer` is
  // entered.
  await expect(handler.update({ ...base, views: null })).rejects.toThrow();
  expect(await handler.list(base)).toEqual({ ok: true, data: views });
});
