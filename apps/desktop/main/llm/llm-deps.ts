export interface LlmDeps {
  sessionManager: {
    /** Without a slug, for the default connection. Rejects when the connection's key is missing. */
    reinitializeAuth(connectionSlug?: string): Promise<void>;
    invalidateAgentsForConnection(connectionSlug: string, reason: string): unknown;
  };
  /** The base URL of the managed connections. */
  proxyUrl: string;
  broadcastInvalidation(resource: 'llmConnections'): void;
  trackEvent(
    name: 'desktop_llm_connection_setup_submitted',
    properties: {
      auth_type: string;
      provider_type: string;
      has_custom_endpoint: boolean;
      has_custom_model_list: boolean;
    },
  ): void;
}
