import { InputRule, Mark, Node, PasteRule } from '@tiptap/core';
import StarterKit from '@tiptap/starter-kit';
import { withBareLinksAsText } from './auto-link';

type Handler<Props> = (props: Props) => void | null;

/** A star behind a figure is a times sign or a footnote's, as in "*net, 3*4 m". */
const FIGURE_WITH_STAR = /\d\*$/;
/** As in "Wie geht`s? Gibt`s was?" */
const APOSTROPHE = /^[\p{sc=Latin}\d]`/u;
/** As in "__init__". */
const UNDERSCORES = /^\s*__/;
/** Nor does a mark reach into the next line, as in "*Name" above "*Street". The library writes U+FFFC for a line's end. */
const LOOSE = /^\s|\s$|[\n\uFFFC]/;

function whereTight<Props extends { match: RegExpMatchArray }>(handler: Handler<Props>): Handler<Props> {
  return (props) => {
    const { 0: written, index = 0, input = '' } = props.match;
    const isText =
      LOOSE.test(props.match.at(-1) ?? '') ||
      FIGURE_WITH_STAR.test(written) ||
      UNDERSCORES.test(written) ||
      APOSTROPHE.test(input.slice(Math.max(index - 1, 0)));
    return isText ? undefined : handler(props);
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

/** A rule stands alone on its line, unlike the signs of "___ + 3 = 5" and "--- Day 2 ---". A line of underscores is a gap. */
const RuleAlone = (rule: Node) =>
  rule.extend({
    addInputRules() {
      const rules = this.parent?.() ?? [];
      return rules.map((each) => new InputRule({ ...each, find: /^(?:-{3,}|\*{3,})\n$/ }));
    },
  });

/**
 * As in Markdown, the signs of a mark touch the words between them. The library also takes those of "240 * 1.5 * 3", and
 * the product would lose them.
 */
export const StarterKitWithTightMarks = StarterKit.extend({
  addExtensions() {
    const extensions = this.parent?.() ?? [];
    return extensions.map((extension) => {
      if (extension instanceof Mark)
        return TightMark(extension.name === 'link' ? withBareLinksAsText(extension) : extension);
      return extension instanceof Node && extension.name === 'horizontalRule'
        ? RuleAlone(extension)
        : extension;
    });
  },
});
