import { CodeBlock } from '@tiptap/extension-code-block';

/** The library's fence always has three backticks, so code with such a line would end there. */
function fenceFor(code: string): string {
  const longest = Math.max(...[...code.matchAll(/`+/g)].map(([ticks]) => ticks.length), 2);
  return '`'.repeat(longest + 1);
}

export const FencedCode = CodeBlock.extend({
  // Drawn above the code: it can hold any words. As a class, which the library makes of it, "hidden" would hide the code.
  addAttributes() {
    const { language } = this.parent?.() ?? {};
    return {
      language: {
        ...language,
        rendered: true,
        parseHTML: (element) => element.dataset.language ?? language?.parseHTML?.(element),
        renderHTML: (attributes) => ({ 'data-language': attributes.language }),
      },
    };
  },
  renderHTML({ HTMLAttributes }) {
    return ['pre', { ...this.options.HTMLAttributes, ...HTMLAttributes }, ['code', 0]];
  },
  // The library also drops a block whose fence is indented.
  parseMarkdown: ({ lang, text }) => ({
    type: 'codeBlock',
    attrs: { language: lang || null },
    content: text ? [{ type: 'text', text }] : [],
  }),
  renderMarkdown({ attrs, content = [] }) {
    const code = content.map(({ text = '' }) => text).join('');
    const fence = fenceFor(code);
    return `${fence}${attrs?.language ?? ''}\n${code}\n${fence}`;
  },
  // The caret scrolls a long line. This tells accessibility tools so; a tab index would take clicks from the editor.
}).configure({ HTMLAttributes: { contenteditable: 'true' } });
