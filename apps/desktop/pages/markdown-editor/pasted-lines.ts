import { Extension } from '@tiptap/core';
import { Fragment, Slice } from '@tiptap/pm/model';
import { Plugin } from '@tiptap/pm/state';

/** The library makes a paragraph of each line, where the lines of an address stand apart, and the verses of a poem do not. */
export const PastedLines = Extension.create({
  name: 'pastedLines',
  addProseMirrorPlugins: () => [
    new Plugin({
      props: {
        clipboardTextParser(text, $context, _isPlain, { state: { schema } }) {
          const paragraphs = text.replace(/\r\n?/g, '\n').split(/\n(?:[ \t]*\n)+/);
          const nodes = paragraphs.map((paragraph) => {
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
