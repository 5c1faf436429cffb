export interface LlmDeps {
  sessionManager: {
    /** Without a slug, for the default connection. Rejects when the connection's key is missing. */
    reinitializeAuth(connectionSlug?: string): Promise<unknown>;
    invalidateAgentsForConnection(connectionSlug: string, reason: string): unknown;
    /** Before it is deleted: its chats go on with the default connection. */
    leaveConnection(connectionSlug: string): void;
  };
  /** The base URL of the managed connections. */
  proxyUrl: string;
  broadcastInvalidation(resource: 'llmConnections'): void;
}
