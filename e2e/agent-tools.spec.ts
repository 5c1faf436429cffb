/*
 * The scripted agent calls two tools in one turn, one that asks a second model and one that runs a
 * Node script, and the chat then renders the script's output as a table.
 */
import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { lastToolResults, toolUse } from '@ostral/testkit/scripted-model';
import { expect, test } from './fixtures';

const TABLE = { columns: [{ key: 'city', label: 'City' }], rows: [{ city: 'Lisbon' }] };

test("the agent's own tools reach a second model and the chat", async ({
  signedIn: { page },
  driver,
  model,
}) => {
  const report = join(driver.home, 'report.txt');
  writeFileSync(report, 'Quarterly report');
  // The output path arrives as the last argument. The JSON sits between single quotes, so TABLE
  // must not contain one.
  const script = `require('fs').writeFileSync(process.argv.at(-1), '${JSON.stringify(TABLE)}')`;
  model.script(
    [
      toolUse('mcp__session__call_llm', { prompt: 'Summarise', attachments: [report] }),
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
  // The second model's answer has to come back to the first as a tool result, in its last request.
  expect(model.turns.slice(-1).flatMap(lastToolResults).join('\n')).toContain('Scripted reply');
  // Every chat pays for what its first request holds.
  expect(model.turns[0]?.raw.length).toBeLessThan(110_000);
});
