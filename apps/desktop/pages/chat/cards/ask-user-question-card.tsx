/*
 * Shows the questions that a tool call asked, with the answers given to each. The card parses the
 * questions from the call's input and the answers from its result text, then hands both to
 * `AnsweredQuestions`, which draws a row per question. That component takes its answers
 * ready-made, so it can also be used without a tool call.
 */
import { type AskedQuestion, parseAskUserQuestionInput } from '@ostral/core/tools/ask-user-question';
import { parseAskUserQuestionAnswers } from '@ostral/core/tools/ask-user-question-answers';
import { toolResultText } from '@ostral/core/transcript/tool-result-text';
import { defineToolCard, type ToolCardProps } from './tool-card';

interface AskUserQuestionRowProps {
  question: AskedQuestion;
  /**
   * Empty both while the question is open and when no answer was found; `isPending` tells the two
   * apart.
   */
  answerLabels: string[];
  isPending: boolean;
  /**
   * The same for the whole card, so a question without a header still leaves the column free and
   * the texts line up.
   */
  hasHeaderColumn: boolean;
}

function AskUserQuestionRow({ question, answerLabels, isPending, hasHeaderColumn }: AskUserQuestionRowProps) {
  return (
    <div title={question.question} className="flex min-h-7 items-center gap-3 py-1.5">
      {hasHeaderColumn && (
        <span className="w-20 shrink-0 truncate font-medium text-2xs text-muted-foreground uppercase tracking-wide">
          {question.header}
        </span>
      )}
      <span dir="auto" className="min-w-0 flex-1 truncate">
        {question.question}
      </span>
      <span className="flex max-w-[55%] flex-wrap justify-end gap-1 text-xs">
        {answerLabels.map((label) => (
          <span
            key={label}
            dir="auto"
            className="wrap-anywhere rounded-md bg-card px-2 py-0.5 font-medium shadow-minimal"
          >
            {label}
          </span>
        ))}
        {answerLabels.length === 0 && !isPending && <i className="text-muted-foreground">No answer</i>}
      </span>
    </div>
  );
}

interface AnsweredQuestionsProps {
  questions: AskedQuestion[];
  /**
   * Matched to `questions` by index. A missing entry counts as no answer.
   */
  answers: string[][];
  isPending?: boolean;
}

export function AnsweredQuestions({ questions, answers, isPending = false }: AnsweredQuestionsProps) {
  const hasHeaderColumn = questions.some(({ header }) => header);
  return (
    <div data-component="ask-user-question-card" className="divide-y rounded-xl bg-foreground/3 px-3 py-0.5">
      {questions.map((question, index) => (
        <AskUserQuestionRow
          key={question.id ?? question.question}
          question={question}
          answerLabels={answers[index] ?? []}
          isPending={isPending}
          hasHeaderColumn={hasHeaderColumn}
        />
      ))}
    </div>
  );
}

function AskUserQuestionCard({ data: { questions }, result }: ToolCardProps<{ questions: AskedQuestion[] }>) {
  const answers = parseAskUserQuestionAnswers(toolResultText(result), questions);
  // Until there is a result, a row without answers stays blank instead of saying `No answer`.
  return <AnsweredQuestions questions={questions} answers={answers} isPending={!result} />;
}

export const askUserQuestionCard = defineToolCard({
  kind: 'ask-user-question',
  primitive: 'component-invocation',
  // Reads only the call and not its result, so the questions are known before the user has
  // answered.
  parse: ({ toolUse }) => parseAskUserQuestionInput(toolUse.name, toolUse.input),
  View: AskUserQuestionCard,
});
