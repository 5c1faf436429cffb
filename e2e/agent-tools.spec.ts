import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { lastToolResults, toolUse } from '@ostral/testkit/scripted-model';
import { expect, test } from './fixtures';

const TABLE = { columns: [{ key: 'city', label: 'City' }], rows: [{ city: 'Lisbon' }] };

test("the agent's own tools reach the backend, a second model and the chat", async ({
  signedIn: { page },
  driver,
  model,
}) => {
  const local_path = join(driver.home, 'report.txt');
  writeFileSync(local_path, 'Quarterly report');
  const script = `require('fs').writeFileSync(process.argv.at(-1), '${JSON.stringify(TABLE)}')`;
  model.script(
    [
      toolUse('mcp__files__stage_local_file', { local_path }),
      toolUse('mcp__session__call_llm', { prompt: 'Summarise', attachments: [local_path] }),
      toolUse('mcp__session__transform_data', {
        language: 'node',
        script,
        inputFiles: [],
        outputFile: 'cities.json',
      }),
    ],
    '```datatable\n{"src": "data/cities.json"}\n```',
  );
  await page.getByRole('button', { name: 'New Session' }).click();
  await page.getByRole('textbox', { name: 'Message' }).fill('List the cities');
  await page.getByRole('button', { name: 'Send message' }).click();

  await expect(page.getByRole('cell', { name: 'Lisbon' })).toBeVisible();
  const results = model.turns.slice(-1).flatMap(lastToolResults).join('\n');
  expect(results).toContain('Scripted reply');
  const downloadUrl = results.match(/http:[^"]+\/staged\/\w+/)?.[0] ?? '';
  expect(await (await fetch(downloadUrl)).text()).toBe('Quarterly report');
});
