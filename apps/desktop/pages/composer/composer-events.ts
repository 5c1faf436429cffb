/** Window events by which any screen can reach the composer that is shown. */
export const INSERT_TEXT_EVENT = 'tarnovel:insert-text';
export const FOCUS_INPUT_EVENT = 'tarnovel:focus-input';

declare global {
  interface WindowEventMap {
    [INSERT_TEXT_EVENT]: CustomEvent<{ text: string }>;
    [FOCUS_INPUT_EVENT]: Event;
  }
}
