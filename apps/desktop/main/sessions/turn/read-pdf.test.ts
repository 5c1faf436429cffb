/*
 * Checks what the agent gets when it reads a long PDF with no outside program to help. The test
 * builds a PDF whose pages carry their own numbers, lets a scripted model ask for parts of it, and
 * opens the PDF data in the answers to see which pages came back.
 */
import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { buildHelperScript } from '@ostral/testkit/helper-script';
import { createMemoryHost } from '@ostral/testkit/memory-host';
import { toolUse } from '@ostral/testkit/scripted-model';
import { tempDir } from '@ostral/testkit/temp-dir';
import { expect, onTestFinished, test, vi } from 'vitest';
import { withPdf } from '../../attachments/documents/open-pdf';
import { startSessionManager } from '../session-manager.fixture';

/** Each page says which it is. */
function makePdf(pages: number): string {
  // Objects 1 to 3 are the catalog, the page list and the font. Page n is then object 2n + 2 and
  // its content 2n + 3: page 1 has 4 and 5, page 150 has 302 and 303.
  const numbers = Array.from({ length: pages }, (_, index) => index + 1);
  const objects = [
    '<</Type/Catalog/Pages 2 0 R>>',
    `<</Type/Pages/Count ${pages}/Kids[${numbers.map((page) => `${2 * page + 2} 0 R`).join(' ')}]>>`,
    '<</Type/Font/Subtype/Type1/BaseFont/Helvetica>>',
    ...numbers.flatMap((page) => {
      const text = `BT/F1 24 Tf 72 700 Td(Page ${page})Tj ET`;
      return [
        `<</Type/Page/Parent 2 0 R/MediaBox[0 0 600 800]/Resources<</Font<</F1 3 0 R>>>>/Contents ${2 * page + 3} 0 R>>`,
        `<</Length ${text.length}>>stream\n${text}\nendstream`,
      ];
    }),
  ];
  const body = objects.map((object, index) => `${index + 1} 0 obj\n${object}\nendobj`).join('\n');
  // There is no cross-reference table, so a reader has to find the objects by scanning. `Size` is
  // one more than the highest number, 304 for 150 pages.
  return `%PDF-1.4\n${body}\ntrailer<</Size ${objects.length + 1}/Root 1 0 R>>`;
}

function readPages(bytes: Uint8Array): Promise<string[]> {
  return withPdf(bytes, (pdf) =>
    Promise.all(
      Array.from({ length: pdf.numPages }, async (_, index) => {
        const { items } = await (await pdf.getPage(index + 1)).getTextContent();
        return items.map((item) => ('str' in item ? item.str : '')).join('');
      }),
    ),
  );
}

test('without poppler, the agent reads the pages that it asks for, and a long PDF only in parts', async () => {
  const resources = tempDir();
  await buildHelperScript('attachment-worker', join(resources, 'scripts'));
  const { app: build } = createMemoryHost();
  const app = await startSessionManager({ build: { ...build, paths: { ...build.paths, resources } } });
  // With an empty search path no program such as poppler is found by name. The helper is built and
  // the app started before that.
  vi.stubEnv('PATH', '');
  onTestFinished(() => void vi.unstubAllEnvs());
  const report = join(tempDir(), 'Report.pdf');
  writeFileSync(report, makePdf(150));
  const read = (pages?: string) => toolUse('Read', { file_path: report, ...(pages && { pages }) });
  // Whole file, a page past the end, one page, and a range that runs past the end.
  app.model.script(read(), read('151'), read('7'), read('149-160'));
  await app.turn(await app.create(), 'What does the end of the report say?');

  // Each request to the model ends with the answer to the call before it. The first holds only the
  // question, so it is skipped.
  const [whole, beyond, ...parts] = app.model.turns
    .slice(1)
    .map(({ body }) => JSON.stringify(body.messages.at(-1)));
  expect(whole).toContain('This PDF has 150 pages');
  expect(beyond).toContain('This PDF has 150 pages');
  const pages = parts.map((answer) => {
    const [, part = ''] = /"application\/pdf","data":"(.+?)"/.exec(answer) ?? [];
    return readPages(Buffer.from(part, 'base64'));
  });
  // The range 149-160 is cut to the two pages that exist.
  expect(await Promise.all(pages)).toEqual([['Page 7'], ['Page 149', 'Page 150']]);
});
