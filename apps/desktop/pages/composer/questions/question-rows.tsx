/*
 * Draws the rows below a question: one for each option, and one for the user's own words that
 * turns from a button into a text field while active. The rows hold no answers; what is chosen,
 * focused or typed comes in through props, and changes go back through `onSelect` and
 * `onDraftChange`. Buttons and text field share `rowClasses` and `RowContent`, so a row keeps its
 * look when it switches between them.
 */
import { Check } from 'lucide-react';
import { type ReactNode, useEffect, useRef } from 'react';
import { pasteStruckWords } from '../../keyboard/struck-words';
import { cn } from '../../ui/cn';
import { Kbd } from '../../ui/kbd';
import { Tooltip, TooltipPanel, TooltipTrigger } from '../../ui/tooltip';
import { useIsOverflowing } from '../use-is-overflowing';

interface RowProps {
  /**
   * Counts from 1, as in the panel's state.
   */
  rowNumber: number;
  /** Whether the digit chooses the row. */
  hasKey: boolean;
  isMultiSelect: boolean;
  isChosen: boolean;
  /**
   * Independent of `isChosen`: in a multi-select question the focus can rest on a row that isn't
   * chosen.
   */
  isFocused: boolean;
  onSelect: () => void;
}

function rowClasses({ isChosen, isFocused }: RowProps): string {
  return cn(
    'flex min-h-9 w-full items-center gap-2.5 rounded-lg px-2.5 py-1.5 text-left text-sm outline-none',
    isChosen ? 'bg-accent/8' : 'hover:bg-foreground/4',
    isFocused && 'ring-1 ring-accent/50',
    isFocused && !isChosen && 'bg-foreground/3',
  );
}

function RowContent({
  rowNumber,
  hasKey,
  isMultiSelect,
  isChosen,
  children,
}: RowProps & { children: ReactNode }) {
  // Follows the look of native controls: a tick in a square where several rows can be chosen, a
  // dot in a circle where one can. The frame is drawn even without the mark, so the text doesn't
  // shift when a row is chosen.
  const mark = isMultiSelect ? (
    <Check className="size-3" strokeWidth={3} />
  ) : (
    <span className="size-1.5 rounded-full bg-current" />
  );
  return (
    <>
      <span
        className={cn(
          'flex size-4 shrink-0 items-center justify-center border text-background',
          isMultiSelect ? 'rounded-[4px]' : 'rounded-full',
          isChosen ? 'border-accent bg-accent' : 'border-foreground/30',
        )}
      >
        {isChosen && mark}
      </span>
      <span className="min-w-0 flex-1">{children}</span>
      {hasKey && <Kbd>{rowNumber}</Kbd>}
    </>
  );
}

function RowButton(props: RowProps & { children: ReactNode }) {
  const { isChosen, isFocused, onSelect } = props;
  const ref = useRef<HTMLButtonElement>(null);
  // `nearest` scrolls as little as possible and leaves a row alone that is already in full view.
  useEffect(() => {
    if (isFocused) ref.current?.scrollIntoView({ block: 'nearest' });
  }, [isFocused]);
  // Only the focused row can be reached with Tab; the others have -1, so the list is a single stop
  // and scripts can still focus them. The explicit `type` keeps the button from submitting a
  // surrounding form.
  return (
    <button
      ref={ref}
      type="button"
      data-question-row={props.rowNumber}
      aria-pressed={isChosen}
      data-state={isChosen ? 'checked' : 'unchecked'}
      tabIndex={isFocused ? 0 : -1}
      className={rowClasses(props)}
      onClick={onSelect}
    >
      <RowContent {...props} />
    </button>
  );
}

function OptionDescription({ text }: { text: string }) {
  // The description is cut to one line. The tooltip's panel exists only while the text really
  // overflows, as it would otherwise just repeat what can be read.
  const [ref, isOverflowing] = useIsOverflowing();
  return (
    <Tooltip>
      <TooltipTrigger asChild>
        <span ref={ref} dir="auto" className="block truncate text-muted-foreground text-xs">
          {text}
        </span>
      </TooltipTrigger>
      {isOverflowing && (
        <TooltipPanel side="top" align="start" className="max-w-105">
          {text}
        </TooltipPanel>
      )}
    </Tooltip>
  );
}

export function QuestionOptionRow({
  label,
  description,
  ...row
}: RowProps & { label: string; description: string }) {
  return (
    <RowButton {...row}>
      <span dir="auto" className="wrap-anywhere block font-medium">
        {label}
      </span>
      {description && <OptionDescription text={description} />}
    </RowButton>
  );
}

interface CustomAnswerRowProps extends RowProps {
  isActive: boolean;
  draft: string;
  onDraftChange: (draft: string) => void;
}

export function CustomAnswerRow({ isActive, draft, onDraftChange, ...row }: CustomAnswerRowProps) {
  // While inactive, the row shows the trimmed draft, so typed words stay visible after the field
  // has closed. A draft of mere spaces shows the label instead.
  if (!isActive)
    return (
      <RowButton {...row}>
        <span className="block truncate text-muted-foreground">{draft.trim() || 'Custom answer'}</span>
      </RowButton>
    );
  // A `div` and not a `button`, because HTML allows no input inside a button. The field gets the
  // untrimmed draft; trimming here would swallow each space typed at the end.
  return (
    <div className={rowClasses(row)}>
      <RowContent {...row}>
        <input
          dir="auto"
          aria-label="Custom answer"
          placeholder="Custom answer"
          className="w-full bg-transparent outline-none placeholder:text-muted-foreground"
          value={draft}
          onChange={({ target }) => onDraftChange(target.value)}
          onPaste={pasteStruckWords}
        />
      </RowContent>
    </div>
  );
}
