import type { ComponentProps } from 'react';
import { cn } from './cn';
import { FIELD_STYLE } from './field-style';

export function TextArea({ className, ...props }: ComponentProps<'textarea'>) {
  return (
    <textarea
      data-slot="textarea"
      dir="auto"
      className={cn(
        FIELD_STYLE,
        'field-sizing-content block min-h-16 resize-none py-2 text-base md:text-sm',
        className,
      )}
      {...props}
    />
  );
}
