import { isInEscapeOwner } from '../ui/owns-escape';
import { formatHotkey, matchesHotkey } from './hotkey';
import { type ActionId, getKeyboardAction, type KeyboardAction, keyboardActions } from './keyboard-actions';
import { hasTextSelection, isTypingTarget } from './typing';

interface ActionRegistration {
  actionId: ActionId;
  handler: () => void;
  enabled?: () => boolean;
}

/** Whether the focused element, not the action, should get the key. */
function belongsToTarget(target: EventTarget | null, action: KeyboardAction, hotkey: string): boolean {
  const isEscape = hotkey === 'escape';
  if (isEscape && isInEscapeOwner(target)) return true;
  return isTypingTarget(target) && (!action.inputSafe || (isEscape && hasTextSelection(target)));
}

/** The handlers that a window's screens offer for its keyboard actions. */
export class ActionRegistry {
  /** A hotkey in place of an action's default; null takes the hotkey away. */
  readonly userOverrides = new Map<ActionId, string | null>();
  readonly #registrations = new Set<ActionRegistration>();

  #suspensions = 0;

  readonly getAction = getKeyboardAction;

  readonly register = (registration: ActionRegistration): (() => void) => {
    this.#registrations.add(registration);
    return () => void this.#registrations.delete(registration);
  };

  /** Lets every key through to the page until the answered function is called. */
  readonly suspend = (): (() => void) => {
    this.#suspensions += 1;
    return () => {
      this.#suspensions -= 1;
    };
  };

  readonly execute = (actionId: ActionId): void => {
    this.#findHandler(actionId)?.();
  };

  readonly isAvailable = (actionId: ActionId): boolean => this.#findHandler(actionId) !== undefined;

  readonly getHotkey = (actionId: ActionId): string | null => {
    const override = this.userOverrides.get(actionId);
    return override === undefined ? this.getAction(actionId).defaultHotkey : override;
  };

  readonly getHotkeyDisplay = (actionId: ActionId): string | null => {
    const hotkey = this.getHotkey(actionId);
    return hotkey && formatHotkey(hotkey);
  };

  readonly handleKeyDown = (event: KeyboardEvent): void => {
    // While an input method composes text, Escape and the arrows steer its candidate list.
    if (event.isComposing || this.#suspensions > 0) return;
    for (const action of keyboardActions) {
      const hotkey = this.getHotkey(action.id);
      if (!hotkey || !matchesHotkey(event, hotkey) || belongsToTarget(event.target, action, hotkey)) continue;
      const handler = this.#findHandler(action.id);
      if (!handler) continue;
      event.preventDefault();
      event.stopPropagation();
      if (!event.repeat || action.repeats) handler();
      return;
    }
  };

  #findHandler(actionId: ActionId): (() => void) | undefined {
    return [...this.#registrations].find(
      (entry) => entry.actionId === actionId && (entry.enabled?.() ?? true),
    )?.handler;
  }
}
