import { isRecord } from '@ostral/core/json/is-record';
import { trimmedText } from '@ostral/core/text/trimmed-text';
import { Circle, CircleCheck, CircleSlash } from 'lucide-react';
import type { ReactNode } from 'react';
import { cn } from '../../ui/cn';
import { Spinner } from '../../ui/spinner';

/**
 * The keys are typed unknown so that a raw status can be looked up unchecked. For `in_progress`
 * both icons are rendered, and CSS swaps the spinner for the slash once an ancestor is marked
 * `data-agent="idle"`, without a new parse.
 */
const STATUS_ICONS = new Map<unknown, ReactNode>(
  Object.entries({
    pending: <Circle className="size-3.5 opacity-60" />,
    in_progress: (
      <>
        <Spinner className="in-data-[agent=idle]:hidden" />
        <CircleSlash className="hidden size-3.5 opacity-60 in-data-[agent=idle]:block" />
      </>
    ),
    completed: <CircleCheck className="size-3.5 text-accent" />,
    interrupted: <CircleSlash className="size-3.5 opacity-60" />,
  }),
);

/**
 * `position` is counted before unfit records are dropped, so it can have gaps, but stays unique as
 * a key.
 */
function parseTodoItems({ todos }: Record<string, unknown>) {
  return (Array.isArray(todos) ? todos.filter(isRecord) : []).flatMap(
    ({ content, status, activeForm }, position) => {
      if (typeof content !== 'string' || !STATUS_ICONS.has(status)) return [];
      // An item in progress prefers its active form, say "Running tests" over "Run tests"; a
      // missing one falls back to the content.
      return [{ position, status, text: (status === 'in_progress' && trimmedText(activeForm)) || content }];
    },
  );
}

export function TodoListCard({ input }: { input: Record<string, unknown> }) {
  const todos = parseTodoItems(input);
  if (todos.length === 0) return null;
  return (
    <section className="mt-0.5 mb-1.5 ml-1.5 border-l pl-3.5">
      <h4 className="text-muted-foreground text-xs">Todo List</h4>
      <ul>
        {todos.map(({ position, status, text }) => (
          <li key={position} className="flex h-6 items-center gap-2">
            <span className="flex size-3.5 shrink-0 items-center justify-center text-xs">
              {STATUS_ICONS.get(status)}
            </span>
            <span className={cn('truncate', status === 'completed' && 'line-through')}>{text}</span>
          </li>
        ))}
      </ul>
    </section>
  );
}
