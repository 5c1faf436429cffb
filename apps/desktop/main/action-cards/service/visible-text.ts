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

/**
 * What others have written, without the characters that no screen draws. In a draft they can spell out whole sentences,
 * which would leave with a message that the user has approved. In a sender's name they can turn the words around it.
 */
export function visibleText<Value extends object>(written: Value): Value {
  return JSON.parse(JSON.stringify(written), (_key, value: unknown) =>
    typeof value === 'string' ? value.replace(TEXT, '$1') : value,
  );
}
