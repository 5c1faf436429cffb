/** A prompt for a single model call, with no tools and no history. */
export interface LlmQueryRequest {
  prompt: string;
  systemPrompt?: string;
  model?: string;
  maxTokens?: number;
  temperature?: number;
  signal?: AbortSignal;
}

/** The answer, with the model and the token counts when the engine reports them. */
export interface LlmQueryResult {
  text: string;
  model?: string;
  inputTokens?: number;
  outputTokens?: number;
}
