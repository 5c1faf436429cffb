/*
 * Gives SteadyTextarea the shared field style and lets it grow with its text from a minimum of
 * 4rem, so there is no resize handle.
 */
import type { ComponentProps } from 'react';
import { cn } from './cn';
import { FIELD_STYLE } from './field-style';
import { SteadyTextarea } from './steady-textarea';

export function TextArea({ className, ...props }: ComponentProps<typeof SteadyTextarea>) {
  return (
    <SteadyTextarea
      data-slot="textarea"
      className={cn(
        FIELD_STYLE,
        'field-sizing-content block min-h-16 resize-none py-2 text-base md:text-sm',
        className,
      )}
      {...props}
    />
  );
}
