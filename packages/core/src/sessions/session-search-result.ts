export type SessionSearchField = 'title' | 'preview' | 'content' | 'cards' | 'labels';

export interface SessionSearchResult {
  sessionId: string;
  title: string;
  matchField: SessionSearchField;
  /** The text around the match, or the preview where the title matched. */
  snippet?: string;
}

export interface SessionSearchReply {
  /**
   * Those that hold the very words first. Of these, runs of automations and chats of tasks come below the user's own, and
   * the archive below all; otherwise the latest is first.
   */
  results: (SessionSearchResult & { isArchived: boolean; lastMessageAt?: number })[];
  /** False while there are texts that have not been read since the start. */
  isWhole: boolean;
}
