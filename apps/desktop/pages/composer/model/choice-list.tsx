/*
 * Shows choices as a radio group, which compares strings, while onChoose gets the id in its own
 * type.
 */
import { DropdownRadioGroup, DropdownRadioItem } from '../../ui/dropdown-menu';

interface ChoiceListProps<Id> {
  choices: readonly { id: Id; name: string; note?: string }[];
  /** Null when none of these is chosen; undefined is an id like any other. */
  chosen: Id | null;
  onChoose?: (id: Id) => void;
}

export function ChoiceList<Id extends string | number | undefined>({
  choices,
  chosen,
  onChoose,
}: ChoiceListProps<Id>) {
  // An undefined id works because both sides become "undefined"; a null choice becomes "null",
  // which ticks nothing as long as no id is that string.
  return (
    <DropdownRadioGroup value={String(chosen)}>
      {choices.map(({ id, name, note }) => (
        <DropdownRadioItem key={String(id)} value={String(id)} onSelect={() => onChoose?.(id)}>
          <span>
            {name}
            {note && (
              <span className="block max-w-60 whitespace-normal text-2xs text-muted-foreground">{note}</span>
            )}
          </span>
        </DropdownRadioItem>
      ))}
    </DropdownRadioGroup>
  );
}
