import { existsSync, rmSync, utimesSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { getTableFilesPath } from '@ostral/shared/sessions/session-paths';
import { tempDir } from '@ostral/testkit/temp-dir';
import { expect, test } from 'vitest';
import type { SessionInstance } from './session-instance';
import { eventually, startSessionManager } from './session-manager.fixture';
import { findTableFile, keepTableFiles, withTableRows } from './table-rows';

const rowsOf = (sales: number) => JSON.stringify([{ sales }]);
const table = (src: string) => `\`\`\`datatable\n${JSON.stringify({ src, columns: ['sales'] })}\n\`\`\``;

test('an answer keeps the rows that it was given with, also in a fork, for as long as its chat is there', async () => {
  const app = await startSessionManager();
  const folder = tempDir();
  const february = await app.create({ workingDirectory: folder });
  const own = join(app.manager.getSessionPath(february.id)!, 'data/owed.json');
  writeFileSync(join(folder, 'sales.json'), rowsOf(100));
  writeFileSync(own, rowsOf(200));
  // As another run has saved it since.
  writeFileSync(join(folder, 'stock.json'), rowsOf(300));
  utimesSync(join(folder, 'stock.json'), new Date(), new Date(Date.now() + 60_000));
  app.model.script(['sales.json', own, 'stock.json'].map(table).join('\n\n'));
  await app.turn(february, 'List the sales');
  const answerOf = ({ entries }: SessionInstance) => entries.findLast(({ type }) => type === 'assistant')!;
  const { uuid } = answerOf(february);
  const readRows = async (session: SessionInstance) =>
    JSON.stringify(await withTableRows(answerOf(session), session)).match(/(?<=sales\\": ?)\d+/g);
  await eventually(() => expect(findTableFile(february, uuid, own)).toBeDefined());
  expect(findTableFile(february, uuid, 'stock.json')).toBeUndefined();
  expect(await readRows(february)).toEqual(['100', '200']);

  const { id: deletedId } = await app.manager.forkSessionAtMessage(february.id, uuid);
  const deleted = app.manager.context.sessions.require(deletedId);
  await app.manager.deleteSession(deletedId);
  await keepTableFiles(deleted);
  expect(existsSync(getTableFilesPath(app.workspace.rootPath, deletedId))).toBe(false);

  const fork = await app.manager.forkSessionAtMessage(february.id, uuid);
  writeFileSync(own, rowsOf(999));
  rmSync(folder, { recursive: true });
  await app.restart();
  for (const id of [february.id, fork.id]) {
    await app.manager.getSession(id);
    const session = app.manager.context.sessions.require(id);
    expect(await readRows(session)).toEqual(['100', '200']);
    await app.manager.deleteSession(id);
    expect(existsSync(getTableFilesPath(app.workspace.rootPath, id))).toBe(false);
  }
});
