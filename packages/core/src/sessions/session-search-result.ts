export type SessionSearchField = 'title' | 'preview' | 'content' | 'labels';

export interface SessionSearchResult {
  sessionId: string;
  score: number;
  title: string;
  matchField: SessionSearchField;
  /** The text around the match. */
  snippet?: string;
}

export interface SessionSearchReply {
  /** Best first, with runs of automations and chats of tasks below the user's own, and the archive below all. */
  results: (SessionSearchResult & { isArchived: boolean; lastMessageAt?: number })[];
  /** False while there are texts that have not been read since the start. */
  isWhole: boolean;
}
