/*
 * Renders a dropdown whose options carry typed values, although the select beneath it deals in
 * strings. Each value goes in as its JSON text, and the text that comes back is matched against
 * the choices to recover the typed value.
 */
import { cn } from '../ui/cn';
import { Select, SelectContent, SelectItem, SelectTrigger, SelectValue } from '../ui/select';

export interface Choice<Value> {
  value: Value;
  label: string;
}

interface ChoiceSelectProps<Value> {
  /** The accessible name. */
  label: string;
  value: Value;
  choices: readonly Choice<Value>[];
  onChange: (value: Value) => void;
  onOpenChange?: (open: boolean) => void;
  className?: string;
}

/** A select over typed values. Null, which stands for "none", cannot be mistaken for any text. */
export function ChoiceSelect<Value extends string | number | null>({
  label,
  value,
  choices,
  onChange,
  onOpenChange,
  className,
}: ChoiceSelectProps<Value>) {
  function choose(key: string) {
    // JSON keeps the types apart: null has no quotes where the text "null" has them, and 1 differs
    // from "1". A key that matches no choice is dropped without a call to onChange.
    const choice = choices.find((candidate) => JSON.stringify(candidate.value) === key);
    if (choice) onChange(choice.value);
  }

  return (
    <Select value={JSON.stringify(value)} onValueChange={choose} onOpenChange={onOpenChange}>
      <SelectTrigger aria-label={label} className={cn('h-8 w-auto', className)}>
        <SelectValue />
      </SelectTrigger>
      <SelectContent className="min-w-0">
        {choices.map((choice) => (
          <SelectItem key={JSON.stringify(choice.value)} value={JSON.stringify(choice.value)}>
            {choice.label}
          </SelectItem>
        ))}
      </SelectContent>
    </Select>
  );
}
