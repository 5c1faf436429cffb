/*
 * Checks which links are understood, and that refused ones open no workspace and keep their query
 * out of the error.
 */
import { expect, test, vi } from 'vitest';
import { handleDeepLink } from './handle-deep-link';
import { parseDeepLink } from './parse-deep-link';

// The URL parser lower-cases the scheme but not the host of such a link, so 'Return' names a
// workspace and is not the return link.
test.each([
  ['ostral://return/', { kind: 'app-return' }],
  ['ostral://return/x', null],
  ['ostral://auth/callback?code=%20a&state=b', { kind: 'auth-callback', code: 'a', state: 'b' }],
  ['ostral://auth/callback?code=a&state=%20', null],
  [
    'OSTRAL://Return//sessions//abc/?x=1',
    { kind: 'workspace', workspaceId: 'Return', view: '/sessions/abc' },
  ],
  ['ostral-dev://return', null],
  ['no link', null],
])('parses %s', (link, target) => {
  expect(parseDeepLink(link, 'ostral')).toEqual(target);
});

// '/callback/' with its last slash is not '/callback', so the second link has no target.
test.each([
  ['ostral://unknown/home', 'Workspace not found: unknown'],
  ['ostral://auth/callback/?code=secret&state=s', 'Could not parse deep link: ostral://auth/callback/'],
])('refuses %s without opening a window or quoting its query', async (link, error) => {
  const windows = { bringToFront: vi.fn(), openWorkspace: vi.fn() };
  expect(await handleDeepLink(link, 'ostral', { windows, getWebHandoffController: () => undefined })).toEqual(
    { success: false, error },
  );
  expect(windows.openWorkspace).not.toHaveBeenCalled();
});
