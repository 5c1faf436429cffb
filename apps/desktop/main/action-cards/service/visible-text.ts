import { withoutFileLinks } from '@ostral/core/markdown/file-links';
import { withDrawnFigures } from '@ostral/core/text/raised-figures';

/** Three flags are spelt out in characters that are not drawn. Any other word would pass unread behind a black flag. */
const FLAG = `\\u{1f3f4}(?:${['gbeng', 'gbsct', 'gbwls']
  .map((region) => [...region].map((letter) => `\\u{e00${letter.charCodeAt(0).toString(16)}}`).join(''))
  .join('|')})\\u{e007f}`;
const PICTURE = '\\p{Extended_Pictographic}\\p{Emoji_Modifier}?\\ufe0f?';
const EMOJI = `${FLAG}|${PICTURE}(?:\\u200d${PICTURE})*|[\\d#*]\\ufe0f\\u20e3`;
/** The scripts whose letters need none. */
const PLAIN_SCRIPTS = ['Latin', 'Greek', 'Cyrillic', 'Han', 'Hiragana', 'Katakana', 'Hangul', 'Inherited']
  .map((script) => `\\p{scx=${script}}`)
  .join('');
/** Joins or parts letters, as in Persian, Hindi and Khmer. */
const JOINER = `(?<=[[\\p{L}\\p{M}]--[\\p{Default_Ignorable_Code_Point}${PLAIN_SCRIPTS}]])[\\u180b-\\u180f\\u200b-\\u200f]`;
const UNSEEN = '[\\p{Default_Ignorable_Code_Point}[\\p{Cc}--[\\t\\n\\r]]\\ufff9-\\ufffc]';
const TEXT = new RegExp(`(${EMOJI}|${JOINER})|${UNSEEN}`, 'gv');

function inEachText<Value extends object>(value: Value, change: (text: string) => string): Value {
  return JSON.parse(JSON.stringify(value), (_key, part: unknown) =>
    typeof part === 'string' ? change(part) : part,
  );
}

/**
 * What others have written, without the characters that no screen draws. In a draft they can spell out whole sentences,
 * which would leave with a message that the user has approved. In a sender's name they can turn the words around it.
 */
export function visibleText<Value extends object>(written: Value): Value {
  return inEachText(written, (text) => text.replace(TEXT, '$1'));
}

const CODE_OR_TAG = /(`+)[\s\S]*?\1|<(su[bp])>[^<>]+<\/\2>|[ \t]*<br[ \t]*\/?>[ \t]*\n?/gi;

/** As in "the tag <br/> is missing". */
const WORD = /^[ \t]+<[^>]*>[ \t]+$/;

/**
 * An agent's draft, as its card can show it. "m<sup>2</sup>" and "<br>" are drawn in an answer, but would stand in a message
 * as they are. The cell of a table has one line. A link to a file would look as if that went along, and tell everybody in whose
 * folder it lies.
 */
export function draftedText<Params extends object>(written: Params): Params {
  return inEachText(visibleText(written), (text) =>
    withoutFileLinks(text).replace(
      CODE_OR_TAG,
      (found, ticks: string | undefined, raised: string | undefined, start: number) => {
        if (ticks) return found;
        if (raised) return withDrawnFigures(found);
        const line = text.slice(text.lastIndexOf('\n', start) + 1);
        if (/^[ \t]*\|/.test(line)) return ' ';
        return WORD.test(found) ? found : '\n';
      },
    ),
  );
}
