import type { AskedQuestion } from '@ostral/core/tools/ask-user-question';

/** The quote that closes an answer is followed by the next pair, a remark, or the end of the sentence. */
const QUOTED_ANSWER = /^(.*?)"(?=, "| selected preview:| user notes:|\.?\s*$|\. [A-Z][^"]*$)/s;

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
  return questions.map((asked) => {
    const [, afterQuestion = ''] = resultText.split(`"${asked.question}"="`);
    const answer = QUOTED_ANSWER.exec(afterQuestion)?.[1];
    return answer ? splitChoices(answer, asked) : [];
  });
}
