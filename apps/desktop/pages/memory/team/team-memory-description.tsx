/*
 * Shows the description of a team memory as a button that turns into a text field when clicked.
 * Enter, a blur and unmounting commit the text, Escape drops it, and all of them pass through end,
 * which calls onCommit at most once per edit.
 */
import { type KeyboardEvent, useEffect, useRef, useState } from 'react';
import { cn } from '../../ui/cn';
import { ownsEscape } from '../../ui/owns-escape';
import { TextInput } from '../../ui/text-input';
import { useLatest } from '../../ui/use-latest';

const PLACEHOLDER = 'Add a description...';

export function TeamMemoryDescription({
  description,
  onCommit,
}: {
  description: string | null;
  onCommit: (description: string | null) => void;
}) {
  // Null means that no edit is open, so a field that the user has emptied still counts as open.
  const [text, setText] = useState<string | null>(null);
  // Enter and Escape are both followed by a blur, which must find the edit over.
  const isEditing = useRef(false);

  function end({ commit }: { commit: boolean }): void {
    // A text of nothing but spaces becomes null, which clears the description. Typing ' Tone '
    // over 'Tone' gives 'Tone' again, so nothing is committed.
    const next = text?.trim() || null;
    if (isEditing.current && commit && next !== description) onCommit(next);
    isEditing.current = false;
    setText(null);
  }

  // A shortcut can lead to another screen, and the field goes without a blur.
  const leave = useLatest(() => end({ commit: true }));
  // The cleanup reads the ref as it runs, and so reaches the text last typed. Calling end directly
  // would use the one from the first render, where text is null.
  useEffect(() => () => leave.current(), [leave]);

  function onKeyDown({ key, nativeEvent }: KeyboardEvent): void {
    // While an input method is composing, Enter and Escape belong to it and must not end the edit.
    if (!nativeEvent.isComposing && (key === 'Enter' || key === 'Escape')) end({ commit: key === 'Enter' });
  }

  if (text !== null)
    return (
      <TextInput
        {...ownsEscape}
        autoFocus
        aria-label="Description"
        placeholder={PLACEHOLDER}
        className="h-6 w-100 px-1.5 text-xs"
        value={text}
        onChange={(event) => setText(event.target.value)}
        onKeyDown={onKeyDown}
        onBlur={() => end({ commit: true })}
      />
    );
  return (
    <button
      type="button"
      className={cn(
        'focus-ring truncate rounded-sm text-muted-foreground text-xs hover:text-foreground',
        !description && 'italic',
      )}
      onClick={() => {
        isEditing.current = true;
        setText(description ?? '');
      }}
    >
      {description || PLACEHOLDER}
    </button>
  );
}
