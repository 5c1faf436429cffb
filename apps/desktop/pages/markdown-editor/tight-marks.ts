import { InputRule, Mark, PasteRule } from '@tiptap/core';
import StarterKit from '@tiptap/starter-kit';

type Handler<Props> = (props: Props) => void | null;

function whereTight<Props extends { match: RegExpMatchArray }>(handler: Handler<Props>): Handler<Props> {
  return (props) => (/^\s|\s$/.test(props.match.at(-1) ?? '') ? undefined : handler(props));
}

/** A text that brings its format along has no marks to be read. The stars of "*net, 12 €*" are its own. */
const whereUnformatted =
  <Props extends { pasteEvent: ClipboardEvent | null }>(handler: Handler<Props>): Handler<Props> =>
  (props) =>
    props.pasteEvent?.clipboardData?.getData('text/html') ? undefined : handler(props);

const TightMark = (mark: Mark) =>
  mark.extend({
    addInputRules() {
      const rules = this.parent?.() ?? [];
      return rules.map((rule) => new InputRule({ ...rule, handler: whereTight(rule.handler) }));
    },
    addPasteRules() {
      const rules = this.parent?.() ?? [];
      return rules.map(
        (rule) => new PasteRule({ ...rule, handler: whereUnformatted(whereTight(rule.handler)) }),
      );
    },
  });

/**
 * As in Markdown, the signs of a mark touch the words between them. The library also takes those of "240 * 1.5 * 3", and
 * the product would lose them.
 */
export const StarterKitWithTightMarks = StarterKit.extend({
  addExtensions() {
    const extensions = this.parent?.() ?? [];
    return extensions.map((extension) => (extension instanceof Mark ? TightMark(extension) : extension));
  },
});
