/** Sees to it that no tool, a shell command least of all, destroys what the user has written. */
export interface FileGuard {
  beforeCall(): Promise<void>;
  /** Answers what the agent is to hear with the call's result. */
  afterCall(toolName: string): Promise<string | undefined>;
}
