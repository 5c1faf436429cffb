import { CodeBlock } from '@tiptap/extension-code-block';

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
  // The caret scrolls a long line. This tells accessibility tools so; a tab index would take clicks from the editor.
}).configure({ HTMLAttributes: { contenteditable: 'true' } });
