import { type Extensions, type MarkdownToken, Node } from '@tiptap/core';
import { ListItem, OrderedList, TaskItem, TaskList } from '@tiptap/extension-list';
import { Paragraph } from '@tiptap/extension-paragraph';
import { Placeholder } from '@tiptap/extensions';
import { Markdown } from '@tiptap/markdown';
import { AutoLink } from './auto-link';
import { CodeHighlighting } from './code-highlighting';
import { CopiedForm } from './copied-form';
import { FencedCode } from './fenced-code';
import { LITERAL_MARKUP } from './literal-markup';
import { MarkdownRow, MarkdownTable, OneLineCell, OneLineHeader } from './markdown-table';
import { PastedBoxes, readTasks, withoutBox } from './pasted-boxes';
import { PastedLines } from './pasted-lines';
import { PlainHtml } from './plain-html';
import { StarterKitWithTightMarks } from './tight-marks';
import { BoundsAsText, Bullets, numberRules } from './typed-signs';

/** The editor draws no pictures, but saving a document must not lose them. */
const ImageSource = Node.create({
  name: 'image',
  group: 'inline',
  inline: true,
  atom: true,
  addAttributes: () => ({ source: { default: '' } }),
  renderHTML: ({ node }) => ['code', node.attrs.source],
  parseMarkdown: ({ raw }) => ({ type: 'image', attrs: { source: raw } }),
  renderMarkdown: ({ attrs }) => attrs?.source,
});

const TextParagraph = Paragraph.extend({
  parseHTML() {
    return [
      ...(this.parent?.() ?? []),
      // For other programs: here, the list into which a line is pasted numbers it.
      { tag: '[data-number-of-line]', ignore: true, priority: 100 },
      // Word also copies hidden words.
      {
        tag: '[style]:not(tr)',
        ignore: true,
        priority: 100,
        getAttrs: ({ style }) => style.display === 'none' && null,
      },
    ];
  },
  /** The library puts a picture that stands alone beside the paragraphs, where the editor then takes no other. */
  parseMarkdown(token, helpers) {
    const parsed = this.parent?.(token, helpers) ?? [];
    return Array.isArray(parsed) ? { type: 'paragraph', content: parsed } : parsed;
  },
});

/** Only a list with bullets can be one of tasks. In a numbered one, a box stays text. */
function withBoxAsText({ tokens = [], ...item }: MarkdownToken): MarkdownToken {
  const [box, line, ...below] = tokens;
  const [first, ...rest] =
    box?.type === 'checkbox' && line
      ? [{ ...line, tokens: [box, ...(line.tokens ?? [])] }, ...below]
      : tokens;
  const inline = first?.tokens?.map((token) =>
    token.type === 'checkbox' ? { type: 'text', raw: token.raw, text: token.raw } : token,
  );
  return { ...item, tokens: first ? [{ ...first, ...(inline && { tokens: inline }) }, ...rest] : [] };
}

/**
 * The library reads numbered lists with a parser of its own, which loses marks, and adds to the indentation of what an
 * item holds with each edit. This reads them like the others.
 */
const NumberedList = OrderedList.extend({
  addInputRules() {
    return numberRules(this.type);
  },
  /** The library's makes a list of a pasted text such as "A. Lovelace" and "5. Mai". */
  addProseMirrorPlugins: () => [],
  markdownTokenizer: { name: 'orderedList', level: 'block', start: () => -1, tokenize: () => undefined },
  parseMarkdown({ ordered, start, items = [] }, { parseChildren }) {
    if (!ordered) return [];
    return {
      type: 'orderedList',
      attrs: { start },
      content: parseChildren(items.map(withBoxAsText)),
    };
  },
  /** Right below the words of a point, Markdown takes any number but a 1 for more of them. */
  renderMarkdown(node, helpers, context) {
    const written = this.parent?.(node, helpers, context) ?? '';
    return /Item$/.test(context.parentType ?? '') && node.attrs?.start !== 1 ? `\n${written}` : written;
  },
});

const asParagraph = (token: MarkdownToken) =>
  token.type === 'text' ? { ...token, type: 'paragraph' } : token;

/** The library takes what stands below a code block or a table for bare text, which loses its marks and takes no edit. */
const Item = ListItem.extend({
  parseMarkdown({ tokens, ...token }, helpers) {
    return this.parent?.({ ...token, tokens: tokens?.map(asParagraph) }, helpers) ?? [];
  },
  /** It also counts from 1 where a list begins with 0. */
  renderMarkdown(node, helpers, context) {
    const written = this.parent?.(node, helpers, context) ?? '';
    return context.meta?.parentAttrs?.start === 0 ? written.replace(/^\d+/, `${context.index}`) : written;
  },
});

/** The library drops the marks of what stands below a task's first line. */
const Task = TaskItem.extend({
  parseHTML: () => [{ tag: 'li[data-type="taskItem"]', priority: 51, contentElement: withoutBox }],
  renderHTML: ({ HTMLAttributes }) => ['li', { ...HTMLAttributes, 'data-type': 'taskItem' }, 0],
  parseMarkdown({ nestedTokens, ...token }, helpers) {
    return this.parent?.({ ...token, nestedTokens: nestedTokens?.map(asParagraph) }, helpers) ?? [];
  },
});

const { markdownTokenizer: taskTokenizer } = TaskList.config;

const Tasks = TaskList.extend({
  parseHTML() {
    return [...(this.parent?.() ?? []), { tag: 'ul', priority: 51, getAttrs: readTasks }];
  },
  markdownTokenizer: taskTokenizer && {
    ...taskTokenizer,
    // The library would cut the paragraph "\- [ ] text" behind its backslash. It finds a list on a line of its own anyway.
    start: () => -1,
    // At every block the library splits all that follows into lines, which takes it minutes where there are many.
    tokenize: (source, ...rest) =>
      /^\s*[-+*]\s+\[/.test(source) ? taskTokenizer.tokenize(source, ...rest) : undefined,
  },
});

/** The bullets and numbers stand on the side where the text begins. */
const LIST = { HTMLAttributes: { dir: 'auto' } };

export function createEditorExtensions(placeholder: string): Extensions {
  return [
    // Markdown has no underline, and a trailing paragraph would count as a change.
    StarterKitWithTightMarks.configure({
      underline: false,
      trailingNode: false,
      codeBlock: false,
      bulletList: false,
      orderedList: false,
      listItem: false,
      paragraph: false,
      link: { autolink: false, linkOnPaste: false, openOnClick: false, shouldAutoLink: () => false },
    }),
    Item,
    Bullets.configure(LIST),
    NumberedList.configure(LIST),
    Tasks,
    Task.configure({ nested: true }),
    MarkdownTable,
    MarkdownRow,
    OneLineHeader,
    OneLineCell,
    ImageSource,
    TextParagraph,
    FencedCode,
    ...LITERAL_MARKUP,
    CopiedForm,
    PastedBoxes,
    PastedLines,
    PlainHtml,
    BoundsAsText,
    CodeHighlighting,
    Markdown,
    Placeholder.configure({ placeholder }),
    AutoLink,
  ];
}
