import { ok } from '@ostral/contract/envelope';
import { expect, test, vi } from 'vitest';
import { installMainProcess, sessionRecord } from '../stores/main-process.fixture';
import { sessionStore } from '../stores/session/session-store';
import { workspaceStore } from '../stores/workspace/workspace-store';
import { withSessionFileActions } from './session-file-actions';

test.each([
  [{}, '/sessions/a/My plan.md'],
  [{ workingDirectory: '/work' }, '/work/My plan.md'],
])('a relative path starts in the working directory (%j)', async (fields, path) => {
  const session = sessionRecord('a', fields);
  installMainProcess(
    {
      'sessions.bootstrap': () => ok({ sessions: [session], drafts: {} }),
      'sessions.get': () => ok(session),
    },
    { getWindowContext: async () => ({ workspaceId: 'one', route: '/home' }) },
  );
  await workspaceStore.reconcileFromMain();
  await sessionStore.ensureSessionMessagesLoaded('a');
  const onOpenFile = vi.fn();
  withSessionFileActions({ onOpenFile }, 'a').onOpenFile?.('./My plan.md');
  expect(onOpenFile).toHaveBeenCalledWith(path);
});
