/*
 * Decides what a key press in the composer means, from the key, its modifiers, the user's setting
 * and the inline menu. It has no effects; the caller acts on the answer.
 */
import type { SendMessageKey } from '@ostral/core/config/stored-config';

type ComposerKeyAction = 'none' | 'submit' | 'submit-now' | 'blur-if-no-overlay' | 'close-inline-menu';

interface ComposerKey
  extends Pick<KeyboardEvent, 'key' | 'shiftKey' | 'metaKey' | 'ctrlKey' | 'isComposing'> {
  sendMessageKey: SendMessageKey;
  /** Absent while no inline menu shows. */
  menuRowCount?: number;
}

export function resolveComposerKeyAction({
  key,
  shiftKey,
  metaKey,
  ctrlKey,
  isComposing,
  sendMessageKey,
  menuRowCount,
}: ComposerKey): ComposerKeyAction {
  // During composition, Enter and Escape belong to the input method.
  if (isComposing) return 'none';
  // A menu without rows still counts as open here, though it leaves Enter to the message.
  if (key === 'Escape') return menuRowCount === undefined ? 'blur-if-no-overlay' : 'close-inline-menu';
  // A menu with rows takes Enter for itself.
  if (key !== 'Enter' || menuRowCount) return 'none';
  if (metaKey || ctrlKey) return sendMessageKey === 'enter' ? 'submit-now' : 'submit';
  return sendMessageKey === 'enter' && !shiftKey ? 'submit' : 'none';
}
