import { readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { tempDir } from '@ostral/testkit/temp-dir';
import { expect, onTestFinished, test, vi } from 'vitest';
import { handleLargeResponse } from './handle-large-response';

/**
 * Each character of "../" becomes an underscore in the file name, so the tool name cannot lead out
 * of the session folder.
 */
const context = { toolName: '../mcp__stripe', path: '/charges' };

test('results of the same millisecond each keep their own file', async () => {
  // With the clock frozen, both calls build the same file name, and only the exclusive write keeps
  // them apart.
  vi.setSystemTime('2025-01-04T10:30:00.000Z');
  onTestFinished(() => void vi.useRealTimers());
  const sessionPath = tempDir();
  const texts = ['a', 'b'].map((letter) => letter.repeat(60_001));
  const results = await Promise.all(
    texts.map((text) => handleLargeResponse({ text, sessionPath, context, summarize: async () => 'Gist' })),
  );
  expect(results.map((result) => readFileSync(result!.filePath, 'utf8'))).toEqual(texts);
  expect(results[0]?.message).toMatch(
    /^\[Large response \(~15001 tokens\) summarized\]\n\n.*"long_responses\/2025-01-04T10-30-00-000____mcp__stripe__charges.txt".*\n\nGist$/s,
  );
});

test('JSON on one line is saved so that it can be read and searched by line, and says the same', async () => {
  // The ids exceed 2^53, so parsing and printing them again would change their digits. The note
  // holds brackets and a comma that must not be broken over lines.
  const rows = Array.from(
    { length: 4000 },
    (_, id) => `{"id":9007199254740993${id},"note":"a, {\\"b\\": [1]}","tags":[]}`,
  );
  const result = await handleLargeResponse({ text: `[${rows.join()}]`, sessionPath: tempDir(), context });
  const saved = readFileSync(result!.filePath, 'utf8');
  expect(saved.split('\n').slice(0, 6)).toEqual([
    '[',
    '  {',
    '    "id": 90071992547409930,',
    '    "note": "a, {\\"b\\": [1]}",',
    '    "tags": []',
    '  },',
  ]);
  // Parsing rounds the ids alike on both sides, so this compares structure; the exact digits are
  // checked above.
  expect(JSON.parse(saved)).toEqual(JSON.parse(`[${rows.join()}]`));
});

test.each([
  ['the summary fails', 60_001, () => Promise.reject(new Error('down'))],
  ['the summary is empty', 60_001, async () => ''],
  ['the text is too long to summarise', 400_001, async () => 'Gist'],
])('falls back to a preview when %s', async (_case, length, summarize) => {
  const result = await handleLargeResponse({
    text: 'x'.repeat(length),
    sessionPath: tempDir(),
    context,
    summarize,
  });
  expect(result?.wasSummarized).toBe(false);
  expect(result?.message).toMatch(/Full data saved to: .*\n\nPreview:\nx{2000}\.\.\.$/s);
});

test('leaves a small result alone, and names no file when saving fails', async () => {
  // A plain file stands where the session folder should be, so creating the subfolder fails.
  const sessionPath = join(tempDir(), 'file');
  writeFileSync(sessionPath, '');
  // 60,000 characters make exactly 15,000 tokens, which is still within the limit; one more
  // character tips it over.
  expect(await handleLargeResponse({ text: 'x'.repeat(60_000), sessionPath, context })).toBeNull();
  expect(await handleLargeResponse({ text: 'x'.repeat(60_001), sessionPath, context })).toEqual({
    message: `[Response too large (~15001 tokens)]\n\nPreview:\n${'x'.repeat(2000)}...`,
    filePath: '',
    wasSummarized: false,
  });
});
