export interface UserInputQuestion {
  /** Unique within the request. */
  id: string;
  header: string;
  question: string;
  options: { label: string; description: string }[];
  multiSelect?: boolean;
}

/** Questions that the agent put to the user; the turn waits for the answers. */
export interface UserInputRequest {
  requestId: string;
  threadId: string;
  turnId: string;
  itemId: string;
  questions: UserInputQuestion[];
}

export interface UserInputResponse {
  /** The chosen or typed answers, by question id. */
  answers: Record<string, { answers: string[] }>;
}
