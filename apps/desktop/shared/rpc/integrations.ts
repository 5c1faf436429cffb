export interface ConnectIntegrationParams {
  workspaceId: string;
  /** A slug or a display slug. */
  id: string;
  /** Reconnects this account instead of adding one. */
  sourceId?: string;
  /** The chat's sign-in card that a success completes. */
  sessionContext?: { sessionId: string; authRequestId: string };
}

export interface ConnectIntegrationResult {
  status: 'pending' | 'connected';
  id: string;
  sourceId?: string;
}

export interface IntegrationsRpc {
  /** Every attempt that starts ends with one `INTEGRATION_CONNECT_RESOLVED` event. */
  'integrations.connect': { params: ConnectIntegrationParams; result: ConnectIntegrationResult };
  'integrations.cancelConnect': {
    params: { workspaceId: string; integrationId: string };
    result: { status: 'cancelled' };
  };
  'integrations.disconnect': {
    params: { workspaceId: string; id: string; accountIndex?: number };
    result: void;
  };
  'integrations.updateLabel': {
    params: { workspaceId: string; slug: string; accountIndex: number; label: string | null };
    result: void;
  };
}
