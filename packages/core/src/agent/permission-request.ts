export type PermissionRequestType = 'bash' | 'file_write' | 'file_read' | 'mcp_mutation' | 'other';

/** A tool call that the engine holds until the user allows or denies it. */
export interface PermissionRequest {
  requestId: string;
  toolName: string;
  description: string;
  type: PermissionRequestType;
  /** The command or path the call acts on. */
  detail?: string;
}

export interface PermissionResponse {
  requestId: string;
  decision: 'allow' | 'deny';
  reason?: string;
}
