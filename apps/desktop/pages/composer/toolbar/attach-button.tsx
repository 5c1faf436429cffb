/*
 * Draws the attach control of the toolbar as a pill whose label and look follow the number of
 * attached files. The click itself is left to the caller.
 */
import { Paperclip } from 'lucide-react';
import { memo } from 'react';
import { ComposerPill, pillVariant } from './composer-pill';

interface AttachButtonProps {
  count: number;
  isEmptySession: boolean;
  disabled: boolean;
  onClick: () => void;
}

/**
 * Zero gives the invitation, 1 gives "1 file" and 3 gives "3 files".
 */
function attachLabel(count: number): string {
  if (count === 0) return 'Attach Files';
  return count === 1 ? '1 file' : `${count} files`;
}

/**
 * The memo holds only while onClick keeps its identity; a new function at each render would redraw
 * the button every time.
 */
export const AttachButton = memo(function AttachButton({
  count,
  isEmptySession,
  disabled,
  onClick,
}: AttachButtonProps) {
  return (
    <ComposerPill
      data-testid="attach-button"
      icon={<Paperclip className="size-4" />}
      label={attachLabel(count)}
      variant={pillVariant(isEmptySession, count > 0)}
      tooltip="Attach files"
      disabled={disabled}
      onClick={onClick}
    />
  );
});
