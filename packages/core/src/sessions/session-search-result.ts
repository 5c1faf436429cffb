export type SessionSearchField = 'title' | 'preview' | 'content' | 'labels';

export interface SessionSearchResult {
  sessionId: string;
  score: number;
  title: string;
  matchField: SessionSearchField;
  /** The text around the match. */
  snippet?: string;
}
