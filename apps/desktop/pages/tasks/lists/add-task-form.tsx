import { markdownPreview } from '@ostral/core/markdown/markdown-preview';
import { Plus, X } from 'lucide-react';
import { useEffect, useRef } from 'react';
import { IconButton } from '../../ui/icon-button';
import { type AddTask, useTaskDraft } from './use-task-draft';

export interface ReviewItemTodoDraft {
  text: string;
  notes: string;
}

/** Those that a field has taken. It may be drawn anew, and another may come first. */
const taken = new WeakSet<ReviewItemTodoDraft>();

interface AddTaskFormProps {
  ariaLabel: string;
  /** Of a list that can be renamed: what is begun there stays with it. */
  listId?: string;
  onAdd: AddTask;
  /** Each new record fills the field and selects it. What stands there becomes a task, since nothing else has it. */
  draft?: ReviewItemTodoDraft;
}

export function AddTaskForm({ ariaLabel, listId = ariaLabel, onAdd, draft }: AddTaskFormProps) {
  const field = useRef<HTMLInputElement>(null);
  const { fill, addTyped, submit, inputProps, notes, removeNotes } = useTaskDraft(listId, onAdd);

  useEffect(() => {
    if (!draft || taken.has(draft)) return;
    taken.add(draft);
    void addTyped();
    fill(draft.text, draft.notes);
    const frame = requestAnimationFrame(() => {
      field.current?.focus();
      field.current?.select();
    });
    return () => cancelAnimationFrame(frame);
  }, [draft, fill, addTyped]);

  return (
    <form className="relative my-0.5 -mr-1 -ml-9" onSubmit={submit}>
      <Plus className="pointer-events-none absolute top-2.25 left-2.5 size-3.5 text-muted-foreground" />
      <input
        dir="auto"
        ref={field}
        aria-label={ariaLabel}
        placeholder="Add a task…"
        className="h-8 w-full rounded-lg border border-dashed pr-2 pl-[35px] text-base outline-none transition-colors placeholder:text-muted-foreground hover:border-foreground/25 focus:border-ring focus:border-solid"
        {...inputProps}
      />
      {notes && (
        <div className="flex items-start gap-1 pt-1 pl-[35px] text-muted-foreground text-xs">
          <p dir="auto" className="line-clamp-2 min-w-0 flex-1">
            {markdownPreview(notes) || 'Notes'}
          </p>
          <IconButton
            size="sm"
            label="Remove notes"
            onClick={() => {
              removeNotes();
              field.current?.focus();
            }}
          >
            <X />
          </IconButton>
        </div>
      )}
    </form>
  );
}
