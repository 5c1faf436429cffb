/*
 * Checks that nothing of the previous account survives a sign-in. Both tests run
 * completeAuthenticatedSession with a stubbed backendFetch, whose answer picks the path: a 503 in
 * the first, one workspace named after the user in the second. The second test then runs the
 * orphan recovery of a restart, because that is where leftover chats would come back.
 */
import { existsSync } from 'node:fs';
import { join } from 'node:path';
import { saveConfig } from '@ostral/shared/config/config-file';
import { getWorkspaces } from '@ostral/shared/config/workspaces';
import { writeFiles } from '@ostral/shared/workspaces/workspace.fixture';
import { expect, test, vi } from 'vitest';
import { TeamMemorySync } from '../sync/team-memory-sync';
import { recoverOrphanedSessions } from '../workspace/startup-repairs';
import { createAccount } from './account.fixture';
import { completeAuthenticatedSession } from './complete-session';

test("a sign-in never leaves the previous user's team memories, also when it finds no organisation", async () => {
  const memory = { slug: 'plan', name: 'Plan', content: 'Secret', createdAt: '2025' };
  const teamMemorySync = new TeamMemorySync(async () => Response.json({ ok: true, data: [memory] }), vi.fn());
  await teamMemorySync.start('previous');
  expect(teamMemorySync.list()).toHaveLength(1);
  await completeAuthenticatedSession(
    {
      ...createAccount('http://127.0.0.1:1'),
      // The sign-in finds no organisation, so team memory is not started again and the empty list
      // below must come from the stop.
      backendFetch: async () => new Response('', { status: 503 }),
      teamMemorySync,
    },
    { accessToken: 'a', refreshToken: 'r', email: 'bo@example.com', authMethod: 'web' },
  );
  expect(teamMemorySync.list()).toEqual([]);
});

test("a restart does not bring the chats of the previous account into the next one's workspace", async () => {
  const account = createAccount('http://127.0.0.1:1');
  saveConfig({ workspaces: [], defaultWorkspaceId: null, activeSessionId: null });
  const signIn = (id: string) =>
    completeAuthenticatedSession(
      {
        ...account,
        backendFetch: async () => Response.json([{ id, name: id }]),
      },
      { accessToken: 'a', refreshToken: 'r', email: `${id}@example.com`, authMethod: 'web' },
    );
  await signIn('ann');
  // Leaves a session folder on disk in ann's workspace, which the backend no longer lists once bo
  // signs in.
  for (const { rootPath } of getWorkspaces())
    writeFiles(rootPath, { 'sessions/private/session.ostral.json': '{}' });
  await signIn('bo');
  recoverOrphanedSessions();
  expect(
    getWorkspaces().map(({ id, rootPath }) => [id, existsSync(join(rootPath, 'sessions/private'))]),
  ).toEqual([['bo', false]]);
});
