import type { LucideIcon, LucideProps } from 'lucide-react';
import { createElement } from 'react';
import { getNamedIcon } from './named-icons';

/** An icon of the pickers' set. A name outside the set draws `fallback`, by default a folder. */
export function NamedIcon({ name, fallback, ...props }: LucideProps & { fallback?: LucideIcon }) {
  return createElement(getNamedIcon(name, fallback), props);
}
