import { readdirSync } from 'node:fs';
import { join } from 'node:path';
import { getWorkspaces } from '@ostral/shared/config/workspaces';
import { setUpWorkspace, writeFiles } from '@ostral/shared/workspaces/workspace.fixture';
import { getDefaultWorkspacesDir } from '@ostral/shared/workspaces/workspace-paths';
import { expect, test } from 'vitest';
import { recoverOrphanedSessions } from './startup-repairs';

test('sessions of a workspace folder that is no longer listed are brought over, once', () => {
  setUpWorkspace();
  const orphaned = join(getDefaultWorkspacesDir(), 'old');
  writeFiles(orphaned, {
    'config.json': '{"id":"gone","name":"Old"}',
    'sessions/kept/session.ostral.json': '{}',
    'sessions/junk/notes.md': 'not a session',
  });

  recoverOrphanedSessions();
  writeFiles(orphaned, { 'sessions/later/session.ostral.json': '{}' });
  recoverOrphanedSessions();

  expect(getWorkspaces().map(({ rootPath }) => readdirSync(join(rootPath, 'sessions')))).toEqual([['kept']]);
});
