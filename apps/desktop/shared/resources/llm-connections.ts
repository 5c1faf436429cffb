/*
 * Manages the connections to language models, each addressed by its slug and not by a workspace.
 */
import type { LlmConnection, LlmConnectionWithStatus } from '@ostral/core/llm-connections/llm-connection';

export interface LlmConnectionsResource {
  list: { params: void; result: LlmConnectionWithStatus[] };
  get: { params: { slug: string }; result: LlmConnection | null };
  create: { params: Omit<LlmConnection, 'createdAt'> & { createdAt?: number }; result: null };
  /** Null clears an optional member. */
  update: {
    /**
     * `slug` picks the connection and stays required, while every other member may be left out.
     */
    params: { slug: string } & { [Key in keyof LlmConnection]?: LlmConnection[Key] | null };
    result: null;
  };
  delete: { params: { slug: string }; result: { success: boolean } };
}
