import type { AskedQuestion } from './ask-user-question';

/** The quote that closes an answer is followed by a remark, or by the end of the sentence or of its pair. */
const QUOTED_ANSWER = /^(.*?)"(?= selected preview:| user notes:|\.?\s*$|\. [A-Z][^"]*$)/s;

/** Chosen options are joined by commas, but an option or the user's own words may hold a comma too. */
function splitChoices(answer: string, { options, multiSelect }: AskedQuestion): string[] {
  if (!multiSelect) return [answer];
  let rest = `,${answer},`;
  const chosen: string[] = [];
  for (const { label } of options) {
    if (!rest.includes(`,${label},`)) continue;
    chosen.push(label);
    rest = rest.replace(`,${label},`, ',');
  }
  return [...chosen, rest.slice(1, -1)].filter(Boolean);
}

/** The answers to each question, from a result in which the engine lists them as "question"="answer". */
export function parseAskUserQuestionAnswers(
  resultText: string,
  questions: readonly AskedQuestion[],
): string[][] {
  const pairStarts = questions.map(({ question }) => `"${question}"="`);
  return questions.map((asked, index) => {
    const [, afterQuestion = ''] = resultText.split(pairStarts[index] ?? '');
    // The user's own words may hold quotes and commas, so only another question ends the pair.
    const pair = pairStarts.reduce((text, start) => text.split(`, ${start}`)[0] ?? '', afterQuestion);
    const answer = QUOTED_ANSWER.exec(pair)?.[1];
    return answer ? splitChoices(answer, asked) : [];
  });
}
