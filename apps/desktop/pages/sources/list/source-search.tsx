/*
 * A controlled search field: the text is kept by the caller, and typing and the clear button both
 * report through `onChange`. The button is there only while the query is not empty.
 */
import { X } from 'lucide-react';
import { useRef } from 'react';
import { IconButton } from '../../ui/icon-button';
import { SearchInput } from '../../ui/text-input';

export function SourceSearch({ query, onChange }: { query: string; onChange(query: string): void }) {
  const input = useRef<HTMLInputElement>(null);
  return (
    <div className="relative mx-3 mb-3">
      <SearchInput
        ref={input}
        placeholder="Search apps..."
        value={query}
        onChange={(event) => onChange(event.target.value)}
      />
      {query && (
        <IconButton
          label="Clear search"
          size="sm"
          className="absolute top-1/2 right-1 -translate-y-1/2"
          onClick={() => {
            onChange('');
            // Clearing the query takes this button off the page, so focus moves to the field and
            // typing can go on.
            input.current?.focus();
          }}
        >
          <X />
        </IconButton>
      )}
    </div>
  );
}
