import { InputRule, Mark, Node, PasteRule } from '@tiptap/core';
import StarterKit from '@tiptap/starter-kit';
import { withBareLinksAsText } from './auto-link';

type Handler<Props> = (props: Props) => void | null;

/** The library writes U+FFFC for a line's end. */
const LOOSE = /^[\s\uFFFC]|[\s\uFFFC]$/;

function whereTight<Props extends { match: RegExpMatchArray }>(handler: Handler<Props>): Handler<Props> {
  return (props) => (LOOSE.test(props.match.at(-1) ?? '') ? undefined : handler(props));
}

/** A text that brings its format along has no marks to be read. The stars of "*net, 12 €*" are its own. */
const whereUnformatted =
  <Props extends { pasteEvent: ClipboardEvent | null }>(handler: Handler<Props>): Handler<Props> =>
  (props) =>
    props.pasteEvent?.clipboardData?.getData('text/html') ? undefined : handler(props);

const TightMark = (mark: Mark) =>
  mark.extend({
    // The library takes code for neither bold nor a link.
    excludes: mark.name,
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

/** Most lines of a document end where its text was wrapped. */
const WrittenBreak = (lineBreak: Node) =>
  lineBreak.extend({
    addAttributes: () => ({ isSoft: { default: false, rendered: false, parseHTML: () => false } }),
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
      if (!(extension instanceof Node)) return extension;
      if (extension.name === 'hardBreak') return WrittenBreak(extension);
      return extension.name === 'horizontalRule' ? RuleAlone(extension) : extension;
    });
  },
});
