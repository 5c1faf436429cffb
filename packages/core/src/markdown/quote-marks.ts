/** As in "> 100 €" and ">= EUR 50", but not in "> 1. First", "> 4.2 The price" and "> “20% more”". */
const AMOUNT = String.raw`[ \t=]*(?:(?:[A-Z]{3}|\p{Sc})[ \t]?)?(?:(?![=>])[\p{S}*-])*\d+(?!\d|[.)]\s|(?:\.\d\d?)+\s\p{Lu})`;
const LINE = String.raw`^[ \t]*>${AMOUNT}.*(?:\n|(?![^]))`;
const BELOW_TEXT = String.raw`(?<=(?![ \t]*(?:>|$))^.*\n)(?:${LINE})+(?![ \t]*>)`;
const ALONE = String.raw`(?<!^[ \t]*>.*\n)(?:(?:${LINE}){2,}(?![ \t]*>)|${LINE}(?=[ \t]*[^\s>]))`;
const SCALE = new RegExp(`${BELOW_TEXT}|${ALONE}`, 'gmu');
const LESS = new RegExp(String.raw`^[ \t]*<${AMOUNT}`, 'mu');
const BESIDE_LESS = new RegExp(String.raw`(?<!^[ \t]*>.*\n)(?:${LINE})+(?![ \t]*>)`, 'gmu');
const POINT = new RegExp(String.raw`(?<=^[ \t]*(?:[-*+]|\d+[.)])[ \t]+)>(?=${AMOUNT})`, 'gmu');
const QUOTES = /^(?:[ \t]*>)*/;

/**
 * A line is quoted as often as it has a ">". Markdown would add what is answered below a quoted question to the question.
 * Before an amount, as in "> 100 €: free" beside "50 €: 3 €" or "> 200 €: gift", and in a point of a list, the ">" is none
 * of a quote. Nor is it in a text that has a "< 50 €", however far apart they stand.
 */
export function withOwnQuotes(text: string): string {
  if (!text.includes('>')) return text;
  let depth = 0;
  const asText = (lines: string) => lines.replace(/^([ \t]*)>/gm, '$1\\>');
  return (LESS.test(text) ? text.replace(BESIDE_LESS, asText) : text)
    .replace(SCALE, asText)
    .replace(POINT, '\\>')
    .split('\n')
    .map((line) => {
      const [marks] = QUOTES.exec(line) ?? [''];
      const above = depth;
      depth = marks.split('>').length - 1;
      return depth < above && line.slice(marks.length).trim() ? `${marks}\n${line}` : line;
    })
    .join('\n');
}
