import { Extension, type Extensions, Node, wrappingInputRule } from '@tiptap/core';
import { BulletList, ListItem, OrderedList, TaskItem, TaskList } from '@tiptap/extension-list';
import { Paragraph } from '@tiptap/extension-paragraph';
import { Placeholder } from '@tiptap/extensions';
import { AutoLink } from './auto-link';
import { CodeHighlighting } from './code-highlighting';
import { CopiedForm } from './copied-form';
import { FencedCode } from './fenced-code';
import { MarkdownRow, MarkdownTable, OneLineCell, OneLineHeader } from './markdown-table';
import { PastedBoxes, readTasks, withoutBox } from './pasted-boxes';
import { PastedLines } from './pasted-lines';
import { PlainHtml } from './plain-html';
import { StarterKitWithTightMarks } from './tight-marks';

/** What the editor does not draw, such as a picture, as it is written. */
const Source = Node.create({
  name: 'source',
  group: 'inline',
  inline: true,
  atom: true,
  addAttributes: () => ({ source: { default: '' } }),
  renderHTML: ({ node }) => ['code', node.attrs.source],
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
});

const NumberedList = OrderedList.extend({
  /** A list begins with 1. Any other number is the day of a date, and the next line would get the day after. */
  addInputRules() {
    return [wrappingInputRule({ find: /^1\.\s$/, type: this.type, joinPredicate: () => false })];
  },
  /** The library's makes a list of a pasted text such as "A. Lovelace" and "5. Mai". */
  addProseMirrorPlugins: () => [],
});

const Item = ListItem.extend({
  /** Its number, where those of the list do not count on. */
  addAttributes: () => ({ value: { default: null, keepOnSplit: false } }),
});

const Task = TaskItem.extend({
  parseHTML: () => [{ tag: 'li[data-type="taskItem"]', priority: 51, contentElement: withoutBox }],
  renderHTML: ({ HTMLAttributes }) => ['li', { ...HTMLAttributes, 'data-type': 'taskItem' }, 0],
});

const Tasks = TaskList.extend({
  parseHTML() {
    return [...(this.parent?.() ?? []), { tag: 'ul', priority: 51, getAttrs: readTasks }];
  },
});

/** Blank lines between points, and within one, stay. */
const BlankLines = Extension.create({
  addGlobalAttributes: () => [
    {
      types: ['bulletList', 'orderedList', 'taskList', 'listItem', 'taskItem'],
      attributes: { spread: { default: false, rendered: false } },
    },
  ],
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
    BulletList.configure(LIST),
    NumberedList.configure(LIST),
    Tasks,
    Task.configure({ nested: true }),
    MarkdownTable,
    MarkdownRow,
    OneLineHeader,
    OneLineCell,
    BlankLines,
    Source,
    TextParagraph,
    FencedCode,
    CopiedForm,
    PastedBoxes,
    PastedLines,
    PlainHtml,
    CodeHighlighting,
    Placeholder.configure({ placeholder }),
    AutoLink,
  ];
}
