import { expect, test } from 'vitest';
import { markdownToText } from './copied-text';

test('a copied answer names files without their paths, and has its code as it was written', async () => {
  const code =
    '```markdown\n[Setup](/docs/setup.md)\n```\n\n- Use `items[0](/x/)`:\n  ```\n  ![Logo](/logo.png)\n  ```';
  const answer = (file: string) => `${code}\n\nSee ${file}.`;
  expect(await markdownToText(answer('[the plan](</home/ada/My plan (2).md>)'), undefined)).toBe(
    answer('the plan'),
  );
});
