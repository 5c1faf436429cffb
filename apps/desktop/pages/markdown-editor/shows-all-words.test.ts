/*
 * Checks that showsAllWords accepts a document that draws all the words of its Markdown, and
 * refuses one that does not. The first group loads texts that are drawn in full, then takes out
 * one piece of text at a time and expects each loss to be noticed. The second group holds Markdown
 * of which the editor draws something else than is written, so even the untouched document must be
 * refused.
 */
import { inMailMarkdown } from '@ostral/core/markdown/standard-markdown';
import { Editor, type JSONContent } from '@tiptap/core';
import { expect, onTestFinished, test } from 'vitest';
import { createEditorExtensions } from './editor-extensions';
import { showsAllWords } from './shows-all-words';

/** Loads the Markdown as the editor does, or without one of its texts, and tells whether that was seen. */
function load(markdown: string) {
  const extensions = createEditorExtensions('');
  const editor = new Editor({ extensions, content: markdown, contentType: 'markdown' });
  onTestFinished(() => editor.destroy());
  const texts: string[] = [];
  editor.state.doc.descendants(({ text }) => void (text && texts.push(text)));
  return {
    texts,
    // With -1 nothing is left out, since the count starts at 0. It starts anew with each call and
    // passes over nodes without text, so that it agrees with the places in texts.
    isWhole: (lost = -1) => {
      let index = 0;
      const cut = ({ content = [], ...node }: JSONContent): JSONContent => ({
        ...node,
        content: content.filter(({ text }) => !text || index++ !== lost).map(cut),
      });
      return showsAllWords(editor.schema.nodeFromJSON(cut(editor.getJSON())), markdown);
    },
  };
}

test.each([
  'Hi Bo,\n\nun**believ**able, file\\_name &amp; R&D &#39;x&#39; &nbsp; 5 < 6  \nAda',
  '1. Book\n2. Send\n   - [x] to Cy\n   - [ ] to Di\n\nThen\n\n3. Call\n\n> 1. a\n> 2. b',
  '| Item | Price |\n|:--|--:|\n| **Tea** | £4.50 | more |\n\n```sh\nnpm test # 1\n```',
  '[**A** plan](https://a.example/b_c "Title"), <bo@example.com>, [**x_y@a.example**](mailto:x_y@a.example), [prices.md](prices.md)',
  '[https://a.example](https://a.example) ![chart](a.png "Chart") <b>c</b> or</not:this> <?nor:this?> <![CDATA[nor:this]]>',
  'مرحبا **بكم** می‌خواهم 日本語 हिन्दी 👩🏽‍🚀 ❤️ 1️⃣ soft\u00adhyphen no\u00a0break',
  '- 12. Januar: Ski\n- 18. Januar: Test\n\n1. 3. Mai',
  inMailMarkdown('15. February: **tea**\n1. April'),
])('finds all the words of %j, and notices when any are lost', (markdown) => {
  const { texts, isWhole } = load(markdown);
  expect(isWhole()).toBe(true);
  // Lists the losses that went unnoticed. Without "believ", for instance, "unable" is compared
  // with "unbelievable". Texts of signs or blanks alone are passed over, as the comparison ignores
  // most of those.
  expect(texts.filter((text, lost) => /[\p{L}\p{N}]/u.test(text) && isWhole(lost))).toEqual([]);
});

// In the first text the list is drawn with 1 and 2, so "1Bring2cake" stands against
// "1Bring1234cake".
test.each([
  '1. Bring\n1234. cake',
  '1. Bring\n1.\n1.\n23. cake',
  '22. Bring\n3. cake',
  '15. February\n1. April',
  '- 1 point for a wrong answer\n+ 2 points for a right one',
  'Lunch&#xE0063;&#xE006F;?',
  'See [the docs][1].\n\n[1]: https://a.example',
  'See [](https://a.example)',
  '[![plan](b.png)](https://a.example)',
  '[[plan](https://a.example)](https://b.example)',
  '<details>\n<summary>More</summary>\n</details>',
])('notices what the editor does not draw of %j', (markdown) => expect(load(markdown).isWhole()).toBe(false));
