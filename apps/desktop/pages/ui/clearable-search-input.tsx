/*
 * Renders a search field whose text the parent owns: typing and clearing both report through
 * `onValueChange`, and the clear button shows only while `value` is not empty.
 */
import { X } from 'lucide-react';
import { useRef } from 'react';
import { cn } from './cn';
import { IconButton } from './icon-button';
import { SearchInput } from './text-input';

interface ClearableSearchInputProps {
  placeholder: string;
  value: string;
  onValueChange: (text: string) => void;
  className?: string;
}

export function ClearableSearchInput({ onValueChange, className, ...input }: ClearableSearchInputProps) {
  const ref = useRef<HTMLInputElement>(null);
  return (
    <div className={cn('titlebar-no-drag relative [&_input]:pr-8', className)}>
      <SearchInput ref={ref} onChange={(event) => onValueChange(event.target.value)} {...input} />
      {input.value && (
        <IconButton
          label="Clear search"
          tooltip={null}
          size="sm"
          className="absolute top-1 right-1"
          onClick={() => {
            onValueChange('');
            // Once the parent takes the empty value, the pressed button leaves the page, so the
            // focus goes back to the field and typing can go on.
            ref.current?.focus();
          }}
        >
          <X />
        </IconButton>
      )}
    </div>
  );
}
