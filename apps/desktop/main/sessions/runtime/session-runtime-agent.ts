/** The agent that runs a session's turns. */
export interface SessionRuntimeAgent {
  setContextWindowBeforeCompaction(contextWindow: number | undefined): void;
}
