/*
 * Colours the words of code blocks through decorations, so the document itself stays as it is. A
 * timer starts the colouring once the view stands and again after each pause in typing. The
 * finished set comes back as the meta of a transaction, and the plugin state takes it over whole;
 * with other transactions the state moves the set that it has. The work is asynchronous, so its
 * result counts only for the document that it was made from.
 */
import { Extension, findChildren } from '@tiptap/core';
import type { Node } from '@tiptap/pm/model';
import { Plugin, PluginKey } from '@tiptap/pm/state';
import { Decoration, DecorationSet } from '@tiptap/pm/view';

const THEMES = { light: 'github-light', dark: 'github-dark' };
const TYPING_PAUSE_MS = 150;
const key = new PluginKey<DecorationSet>('codeHighlighting');

async function colourCodeBlocks(doc: Node): Promise<Decoration[]> {
  const decorations: Decoration[] = [];
  for (const { node, pos } of findChildren(
    doc,
    ({ type, attrs }) => type.name === 'codeBlock' && attrs.language,
  )) {
    const { loadHighlighter } = await import('../rich-content/code/highlighter');
    await loadHighlighter(node.attrs.language, THEMES.dark);
    const { highlighter, lang } = await loadHighlighter(node.attrs.language, THEMES.light);
    for (const { offset, content, variants } of highlighter
      .codeToTokensWithThemes(node.textContent, { lang, themes: THEMES })
      .flat()) {
      // `pos` is where the block itself begins, and its text begins one position later: in a block
      // at 10, a token with offset 4 starts at 15.
      const from = pos + 1 + offset;
      const style = `--light: ${variants.light?.color}; --dark: ${variants.dark?.color}`;
      decorations.push(
        Decoration.inline(from, from + content.length, { style, class: 'text-(--light) dark:text-(--dark)' }),
      );
    }
  }
  return decorations;
}

/** Colours code blocks when typing pauses; until then the old colours move with the text. */
export const CodeHighlighting = Extension.create({
  name: 'codeHighlighting',
  addProseMirrorPlugins: () => [
    new Plugin<DecorationSet>({
      key,
      state: {
        init: () => DecorationSet.empty,
        apply: (transaction, colours) =>
          transaction.getMeta(key) ?? colours.map(transaction.mapping, transaction.doc),
      },
      props: { decorations: (state) => key.getState(state) },
      view(view) {
        async function recolour(): Promise<void> {
          const { doc } = view.state;
          const colours = await colourCodeBlocks(doc).catch(() => []);
          // Text typed during the work has made a new doc, in which these positions could be
          // wrong. The timer that `update` set for that change brings the next round.
          if (!view.isDestroyed && view.state.doc === doc)
            view.dispatch(view.state.tr.setMeta(key, DecorationSet.create(doc, colours)));
        }
        let timer = setTimeout(recolour);
        return {
          update(_view, before) {
            // The transaction that `recolour` dispatches leaves the doc as it was, so it starts no
            // further round.
            if (before.doc === view.state.doc) return;
            clearTimeout(timer);
            timer = setTimeout(recolour, TYPING_PAUSE_MS);
          },
          destroy: () => clearTimeout(timer),
        };
      },
    }),
  ],
});
