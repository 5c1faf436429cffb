/** Offsets count the plain text, in which a chip is as long as the text it stands for. */
export interface RichInputHandle {
  readonly element: HTMLDivElement | null;
  readonly value: string;
  readonly selectionStart: number;
  focus(): void;
  blur(): void;
  /** Puts the caret at `start`, now and again after the next redraw. */
  setSelectionRange(start: number, end?: number): void;
  getBoundingClientRect(): DOMRect;
  getCaretRect(): DOMRect | undefined;
}
