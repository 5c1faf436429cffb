/** A prompt for a single model call, with no tools and no history. */
export interface LlmQueryRequest {
  prompt: string;
  systemPrompt?: string;
  model?: string;
  maxTokens?: number;
  temperature?: number;
}
