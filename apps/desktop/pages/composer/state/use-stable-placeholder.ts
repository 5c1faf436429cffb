import { useState } from 'react';

const DEFAULT_COMPOSER_PLACEHOLDERS = ['What would you like to work on?', 'Tell your agent something'];

/** A list starts at a random entry, which stays the same while the composer is shown. */
export function useStablePlaceholder(
  placeholder: string | readonly string[] = DEFAULT_COMPOSER_PLACEHOLDERS,
): string | string[] {
  const [seed] = useState(Math.random);
  if (typeof placeholder === 'string') return placeholder;
  const start = Math.floor(seed * placeholder.length);
  return [...placeholder.slice(start), ...placeholder.slice(0, start)];
}
