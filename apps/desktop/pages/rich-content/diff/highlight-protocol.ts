export interface HighlightRequest {
  id: number;
  language: string;
  lines: string[];
}

/** A run of one line, with its colour in each theme. */
export interface ColouredToken {
  text: string;
  light?: string;
  dark?: string;
}

export interface HighlightAnswer {
  id: number;
  /** By line. Empty when the text could not be highlighted. */
  tokens: ColouredToken[][];
}
