/*
 * Single-line fields in the shared style, where the search field builds on the plain one and
 * overrides its height and left padding to fit the icon.
 */
import { Search } from 'lucide-react';
import type { ComponentProps } from 'react';
import { cn } from './cn';
import { FIELD_STYLE } from './field-style';

/**
 * The automatic direction follows what is typed, so right-to-left text aligns itself unless the
 * caller passes another dir.
 */
export function TextInput({ className, ...props }: ComponentProps<'input'>) {
  return <input data-slot="input" dir="auto" className={cn(FIELD_STYLE, 'h-9', className)} {...props} />;
}

/** A compact field with a magnifier. `className` goes to the outer box. */
export function SearchInput({ className, ...props }: ComponentProps<'input'>) {
  return (
    <div className={cn('relative', className)}>
      <Search className="pointer-events-none absolute top-1/2 left-2.5 size-3.5 -translate-y-1/2 text-muted-foreground" />
      <TextInput aria-label={props.placeholder} spellCheck={false} className="h-8 pl-8" {...props} />
    </div>
  );
}
