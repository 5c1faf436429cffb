/*
 * Flattens conditional class values with `clsx`, then lets a Tailwind-aware merge settle
 * conflicts, with this app's own shadow and z-index names taught to it.
 */
import { type ClassValue, clsx } from 'clsx';
import { extendTailwindMerge } from 'tailwind-merge';

/**
 * Custom names must be listed here to count as rivals: `cn('z-panel', 'z-modal')` gives `z-modal`,
 * while an unlisted z name would stay beside it.
 */
const merge = extendTailwindMerge({
  extend: {
    theme: { shadow: ['minimal', 'medium', 'floating', 'modal', 'tinted'] },
    classGroups: {
      z: [
        {
          z: [
            'base',
            'local',
            'sticky',
            'titlebar',
            'panel',
            'dropdown',
            'tooltip',
            'modal',
            'overlay',
            'fullscreen',
            'floating-backdrop',
            'floating-menu',
            'splash',
          ],
        },
      ],
    },
  },
});

/** Joins class names. Where two conflict, the later one wins. */
export function cn(...classes: ClassValue[]): string {
  return merge(clsx(classes));
}
