/** As in "> 100 €" and ">= EUR 50", but not in "> 1. First", "> 4.2 The price" and "> “20% more”". */
const AMOUNT = String.raw`[ \t=]*(?:(?:[A-Z]{3}|\p{Sc})[ \t]?)?(?:(?!>)[\p{S}*-])*\d+(?!\d|[.)]\s|(?:\.\d\d?)+\s\p{Lu})`;
/** As in "> 10 people are coming.", but not in "> 100 €: free by 5 p.m." */
const SENTENCE = String.raw`[^:=\n]*[\p{STerm}…]["\p{Pf}]?[ \t]*$`;
const BOUND = String.raw`^[ \t]*(?:(?:[-*+]|\d+[.)])[ \t]+)?>(?!${SENTENCE})${AMOUNT}.*(?:\n|(?![^]))`;
const BOUNDS = new RegExp(String.raw`(?<!^[ \t]*>.*\n)(?:${BOUND})+(?![ \t]*>)`, 'gmu');
const QUOTES = /^(?:[ \t]*>)*/;

/**
 * Before amounts alone, a ">" is "more than": whoever quotes has a sentence. And a line is quoted as often as it has a ">",
 * where Markdown would add what is answered below a quoted question to the question.
 */
export function withOwnQuotes(text: string): string {
  if (!text.includes('>')) return text;
  let depth = 0;
  return text
    .replace(BOUNDS, (lines) => lines.replace(/^([^>\n]*)>/gm, '$1\\>'))
    .split('\n')
    .map((line) => {
      const [marks] = QUOTES.exec(line) ?? [''];
      const above = depth;
      depth = marks.split('>').length - 1;
      return depth < above && line.slice(marks.length).trim() ? `${marks}\n${line}` : line;
    })
    .join('\n');
}
