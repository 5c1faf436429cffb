/*
 * Offers a dashed button that turns into a text field for the name of a new project. `text` holds
 * both the mode and the draft: null shows the button, any string shows the field. Enter submits,
 * Escape drops the draft, and leaving the field closes it only if the name is blank.
 */
import { Plus } from 'lucide-react';
import { type KeyboardEvent, useRef, useState } from 'react';
import { cn } from '../../ui/cn';
import { ownsEscape } from '../../ui/owns-escape';
import { useFocusWhen } from '../../ui/use-focus-when';
import { MAX_PROJECT_NAME_CHARS } from '../actions/projects-client';

const BOX = 'flex h-12 items-center gap-2.5 rounded-xl border border-dashed px-5 text-base';

/** `onSubmit` answers whether the project was made; if not, the name stays to be corrected. */
export function CreateProjectInput({ onSubmit }: { onSubmit: (name: string) => Promise<boolean> }) {
  /** Null while the control is a button. */
  const [text, setText] = useState<string | null>(null);
  const [isCreating, setCreating] = useState(false);
  const field = useRef<HTMLInputElement>(null);
  const name = text?.trim();
  useFocusWhen(field, text !== null);

  async function handleKey({ key, nativeEvent }: KeyboardEvent): Promise<void> {
    // Keys are ignored while a project is being made, so a second Enter cannot submit twice, and
    // while an input method is composing, where Enter confirms the characters.
    if (isCreating || nativeEvent.isComposing) return;
    if (key === 'Escape') setText(null);
    if (key !== 'Enter') return;
    setCreating(true);
    // A blank name closes the field without calling `onSubmit`. For " Garden " the caller gets
    // "Garden", and if it answers false the draft stays as typed.
    if (!name || (await onSubmit(name))) setText(null);
    setCreating(false);
  }

  if (text === null)
    return (
      <button
        type="button"
        className={cn(
          BOX,
          'focus-ring text-muted-foreground transition-colors hover:border-foreground/25 hover:text-foreground',
        )}
        onClick={() => setText('')}
      >
        <Plus className="size-4" />
        Create a project
      </button>
    );
  return (
    <div className={cn(BOX, 'border-ring', isCreating && 'opacity-60')}>
      <input
        dir="auto"
        {...ownsEscape}
        ref={field}
        value={text}
        readOnly={isCreating}
        maxLength={MAX_PROJECT_NAME_CHARS}
        aria-label="Project title"
        placeholder="Project title"
        className="h-full min-w-0 flex-1 outline-none placeholder:text-muted-foreground"
        onChange={(event) => setText(event.target.value)}
        onKeyDown={handleKey}
        onBlur={() => name || setText(null)}
      />
      {isCreating && <span className="text-muted-foreground text-xs">Creating…</span>}
    </div>
  );
}
