import { InputRule, Mark, PasteRule } from '@tiptap/core';
import StarterKit from '@tiptap/starter-kit';

type Handler<Props> = (props: Props) => void | null;

/** A star behind a figure is a times sign or a footnote's, as in "*net, 3*4 m". */
const FIGURE_WITH_STAR = /\d\*$/;

function whereTight<Props extends { match: RegExpMatchArray }>(handler: Handler<Props>): Handler<Props> {
  return (props) => {
    const [written, ...parts] = props.match;
    const isLoose = /^\s|\s$/.test(parts.at(-1) ?? '');
    return isLoose || FIGURE_WITH_STAR.test(written) ? undefined : handler(props);
  };
}

/** A text that brings its format along has no marks to be read. The stars of "*net, 12 €*" are its own. */
const whereUnformatted =
  <Props extends { pasteEvent: ClipboardEvent | null }>(handler: Handler<Props>): Handler<Props> =>
  (props) =>
    props.pasteEvent?.clipboardData?.getData('text/html') ? undefined : handler(props);

const TightMark = (mark: Mark) =>
  mark.extend({
    // Where a bold and a slanted part overlap, the library would write HTML tags, which the reader of a mail could see.
    markdownOptions: {},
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
