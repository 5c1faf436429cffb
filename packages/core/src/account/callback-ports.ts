/** The local MCP OAuth callback port, as development builds show it in the settings. */
export type DevOAuthCallbackPortsInspection = {
  callbackPort: number;
  redirectUrl: string;
  configPath: string;
  canRotate: true;
} & ({ status: 'ok' } | { status: 'conflict'; host: string; address: string; detail: string });

export interface CallbackPortRotation {
  previousPort: number;
  callbackPort: number;
  redirectUrl: string;
  configPath: string;
}
