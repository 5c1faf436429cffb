/*
 * Checks end to end that an assistant answer read on its own carries the rows of the files its
 * tables point to. One scripted answer holds three tables: one from the working folder, one from
 * the session's own folder, and one whose file changed too late.
 */
import { utimesSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { tempDir } from '@ostral/testkit/temp-dir';
import { expect, test } from 'vitest';
import { startSessionManager } from './session-manager.fixture';
import { withTableRows } from './table-rows';

const rowsOf = (sales: number) => JSON.stringify([{ sales }]);
const table = (src: string) => `\`\`\`datatable\n${JSON.stringify({ src, columns: ['sales'] })}\n\`\`\``;

test('whoever reads only an answer gets the rows of its tables, unless another run has saved others since', async () => {
  const app = await startSessionManager();
  const folder = tempDir();
  const february = await app.create({ workingDirectory: folder });
  const own = join(app.manager.getSessionPath(february.id)!, 'data/owed.json');
  writeFileSync(join(folder, 'sales.json'), rowsOf(100));
  writeFileSync(own, rowsOf(200));
  writeFileSync(join(folder, 'stock.json'), rowsOf(300));
  // A minute ahead is well past the two seconds of tolerance, so this file counts as changed and
  // its 300 must stay out.
  utimesSync(join(folder, 'stock.json'), new Date(), new Date(Date.now() + 60_000));
  app.model.script(['sales.json', own, 'stock.json'].map(table).join('\n\n'));
  await app.turn(february, 'List the sales');
  const answer = february.entries.findLast(({ type }) => type === 'assistant')!;
  const read = JSON.stringify(await withTableRows(answer, february));
  // The rows are JSON inside a text that is stringified again, hence the backslash before the
  // quote.
  expect(read.match(/(?<=sales\\": ?)\d+/g)).toEqual(['100', '200']);
});
