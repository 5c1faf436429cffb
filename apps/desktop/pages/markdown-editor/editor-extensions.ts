import { type Extensions, Node } from '@tiptap/core';
import { TaskItem, TaskList } from '@tiptap/extension-list';
import { TableCell, TableHeader, TableRow } from '@tiptap/extension-table';
import { Placeholder } from '@tiptap/extensions';
import { Markdown } from '@tiptap/markdown';
import StarterKit from '@tiptap/starter-kit';
import { AutoLink } from './auto-link';
import { CodeHighlighting } from './code-highlighting';
import { FencedCode } from './fenced-code';
import { LITERAL_MARKUP } from './literal-markup';
import { MarkdownTable } from './markdown-table';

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

export function createEditorExtensions({
  placeholder,
  autoLink,
}: {
  placeholder: string;
  autoLink: boolean;
}): Extensions {
  return [
    // Markdown has no underline, and a trailing paragraph would count as a change.
    StarterKit.configure({
      underline: false,
      trailingNode: false,
      codeBlock: false,
      link: { autolink: false, linkOnPaste: false, openOnClick: false, shouldAutoLink: () => false },
    }),
    TaskList,
    TaskItem.configure({ nested: true }),
    MarkdownTable,
    TableRow,
    TableHeader,
    TableCell,
    ImageSource,
    FencedCode,
    ...LITERAL_MARKUP,
    CodeHighlighting,
    Markdown,
    Placeholder.configure({ placeholder }),
    ...(autoLink ? [AutoLink] : []),
  ];
}
