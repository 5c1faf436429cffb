import { expect, test } from 'vitest';
import { markdownToText } from './copied-text';

test('a copied answer has no paths and tags, but its code as it was written', async () => {
  const code =
    '```markdown\n[Setup](/docs/setup.md)\n```\n\n- Use `items[0](/x/)` or `x<sup>2</sup>`:\n  ```\n  ![Logo](/logo.png)\n  ```';
  const answer = (file: string, area: string) => `${code}\n\nSee ${file} for ${area}.`;
  const written = answer(
    '[the plan](</home/ada/My plan (2).md>) and [1) Costs.pdf](/home/ada/1) Costs.pdf)',
    '60 m<sup>2</sup>',
  );
  expect(await markdownToText(written, undefined)).toBe(answer('the plan and 1) Costs.pdf', '60 m²'));
});
