/*
 * Exercises the account store through a running backend rather than alone. The first test starts a
 * second backend on the data of the first, to see the migration merge two accounts. The others
 * check that the listed addresses decide an account's label, and that a disconnect keeps the id
 * but forgets the details.
 */
import { readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { startSignedInBackend } from '@ostral/testkit/local-backend';
import { tempDir } from '@ostral/testkit/temp-dir';
import { expect, test } from 'vitest';
import { listCards } from '../action-cards/card-log';
import { AppAccounts } from './app-account-store';

test('an app that had two accounts has one, which sends the drafts of both and keeps their tasks', async () => {
  // Both backends get this same directory, so the second one opens the database that the first one
  // left.
  const dataDir = join(tempDir(), 'backend');
  const before = await startSignedInBackend({ dataDir });
  const { workspaceId } = before;
  const { db } = before.context;
  await before.connectApp({ slug: 'gmail', selfIdentifiers: ['nora@example.com'] });
  before.addAccount('gmail', ['shop@example.com']);
  // In index order, so `sourceIds[0]` is the account of nora@ and `sourceIds[1]` that of shop@,
  // the one that should survive.
  const sourceIds = db
    .all<{ id: string }>('SELECT id FROM app_accounts ORDER BY account_index')
    .map(({ id }) => id);
  // The first two slugs name the two Gmail accounts. The calendar card is there to show that other
  // apps' cards stay as they are.
  for (const accountSlug of ['gmail', 'gmail-2', 'google-calendar']) {
    const payload = { status: 'pending', params: { message: 'Hello' }, accountSlug };
    const card = { workspaceId, id: crypto.randomUUID(), kind: 'gmail_send', payload };
    expect((await before.send('POST', '/api/v1/action-cards', card)).ok).toBe(true);
  }
  // One item per account, so the merge has to move the first one's item over to the second.
  for (const sourceId of sourceIds)
    db.run(
      "INSERT INTO review_items (id, workspace_id, source_id, title, body, created_at) VALUES (?, ?, ?, '', '', '')",
      `item of ${sourceId}`,
      workspaceId,
      sourceId,
    );
  // Counts just the first migration of each family as done, so the next start runs the later ones,
  // among them `ONE_ACCOUNT_PER_APP`, over the rows made above.
  db.run("UPDATE migrations SET applied = 1 WHERE family IN ('connectors', 'action-cards')");
  await before.stop();

  const { context } = await startSignedInBackend({ dataDir });
  const cards = await listCards(context, workspaceId, ['pending']);
  expect(cards.map(({ accountSlug }) => accountSlug)).toEqual(['gmail', 'gmail', 'google-calendar']);
  expect(cards[1]?.params).toEqual({ message: 'Hello' });
  // The later row wins with its own id and address, and moves to index 0.
  expect(context.db.all('SELECT id, account_index, self_identifiers FROM app_accounts')).toEqual([
    { id: sourceIds[1], account_index: 0, self_identifiers: '["shop@example.com"]' },
  ]);
  expect(context.db.all('SELECT DISTINCT source_id FROM review_items')).toEqual([
    { source_id: sourceIds[1] },
  ]);
});

test('an account goes by its address, also once the app is listed with another mailbox', async () => {
  const backend = await startSignedInBackend();
  await backend.connectApp({ slug: 'gmail', selfIdentifiers: ['nora@example.com', 'info@example.com'] });
  const readApps = async () =>
    (await backend.send('GET', `/api/v1/catalog?workspaceId=${backend.workspaceId}`)).json();
  expect(await readApps()).toMatchObject([{ connectedAccounts: [{ accountLabel: 'nora@example.com' }] }]);
  const path = join(backend.context.dataDir, 'connectors.json');
  // Changes the file only, without connecting again. The catalog reads the file at each request
  // and prefers its addresses to the stored ones, so the label follows at once.
  writeFileSync(path, readFileSync(path, 'utf8').replaceAll('nora@', 'shop@'));
  const selfIdentifiers = ['shop@example.com', 'info@example.com'];
  expect(await readApps()).toMatchObject([
    { connectedAccounts: [{ accountLabel: 'shop@example.com', selfIdentifiers }] },
  ]);
});

test('an app that is disconnected and connected anew keeps its tasks, and not the name of its former account', async () => {
  const backend = await startSignedInBackend();
  const app = { workspaceId: backend.workspaceId, slug: 'gmail' };
  await backend.connectApp({ slug: 'gmail' });
  await backend.send('PATCH', '/api/v1/workspace-source/label', { ...app, accountIndex: 0, label: 'Work' });
  const readAccounts = async () =>
    JSON.stringify(await (await backend.fetch(`/api/v1/catalog?workspaceId=${app.workspaceId}`)).json());
  // The first "id" in the catalog's JSON is the account's, as the app's own fields have none.
  const [id = ''] = /(?<="id":")[^"]+/.exec(await readAccounts()) ?? [];
  await backend.send('POST', '/api/v1/disconnect', app);
  // As the late answer to an agent's call does.
  new AppAccounts(backend.context.db, app.workspaceId, app.slug).setState(id, 'connected');
  expect(await readAccounts()).toContain('"connectedAccounts":[]');
  const connected = await backend.send('POST', '/api/v1/connect', app);
  // The id is the old one because the new row collides with the disconnected one. It still doesn't
  // count as renewed, since `list` hides disconnected rows.
  expect(await connected.json()).toMatchObject({ sourceId: id, isRenewed: false });
  expect(await readAccounts()).not.toContain('Work');
});
