/*
 * Shows a tip that points to the Help control, or nothing when support is not offered.
 */
import { CircleHelp } from 'lucide-react';
import { useIsOffered } from '../../../stores/data/data-hooks';

export function EmptyChatHelpTip() {
  // Without support, the menu only keeps a report on this computer.
  if (!useIsOffered('support')) return null;
  // The tip lies over its container and ignores the pointer, so clicks reach what is below it.
  return (
    <p className="pointer-events-none absolute inset-x-4 top-1/2 mx-auto max-w-3xl -translate-y-1/2 text-center text-muted-foreground">
      <span className="font-medium">Tip:</span> If you run into any issues or need help, use{' '}
      <span className="whitespace-nowrap font-medium">
        <CircleHelp aria-hidden className="inline size-4 align-text-bottom" /> Help
      </span>{' '}
      in the top-right controls.
    </p>
  );
}
