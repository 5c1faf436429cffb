import { Extension } from '@tiptap/core';
import { Fragment, type Schema, Slice } from '@tiptap/pm/model';
import { Plugin } from '@tiptap/pm/state';
import { isInTable } from '@tiptap/pm/tables';

/** A spreadsheet copies a cell of several lines in quotes. */
const QUOTED_CELL = /(?<![^\t\n])"((?:[^"]|"")*)"(?![^\t\n])/g;

/** The rows of a table, which have a tab between their cells. Undefined for other text. */
function readRows(text: string, schema: Schema): Slice | undefined {
  const lines = text
    .replace(QUOTED_CELL, (cell, words: string) =>
      /[\t\n]/.test(words) ? words.replaceAll('""', '"').replace(/\s+/g, ' ') : cell,
    )
    .split('\n')
    .filter(Boolean);
  if (lines.length === 0 || lines.some((line) => !line.includes('\t'))) return undefined;
  const rows = lines.map((line) => {
    const cells = line.split('\t').map((cell) => {
      const words = cell.trim() ? schema.text(cell.trim()) : [];
      return schema.node('tableCell', null, schema.node('paragraph', null, words));
    });
    return schema.node('tableRow', null, cells);
  });
  return new Slice(Fragment.from(schema.node('table', null, rows)), 0, 0);
}

/** The library makes a paragraph of each line, where the lines of an address stand apart, and the verses of a poem do not. */
export const PastedLines = Extension.create({
  name: 'pastedLines',
  addProseMirrorPlugins: () => [
    new Plugin({
      props: {
        clipboardTextParser(pasted, $context, _isPlain, { state }) {
          const { schema } = state;
          const text = pasted.replace(/\r\n?/g, '\n');
          const rows = isInTable(state) ? readRows(text, schema) : undefined;
          if (rows) return rows;
          const nodes = text.split(/\n(?:[ \t]*\n)+/).map((paragraph) => {
            const lines = paragraph
              .split('\n')
              .flatMap((line, index) => [
                ...(index > 0 ? [schema.node('hardBreak')] : []),
                ...(line ? [schema.text(line, $context.marks())] : []),
              ]);
            return schema.node('paragraph', null, lines);
          });
          return Slice.maxOpen(Fragment.from(nodes));
        },
      },
    }),
  ],
});
