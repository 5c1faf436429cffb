// The broker in the main process and each session's proxy talk only through files. These are their forms.

export type ChromeHostCommand = 'focus_current_page' | 'capture_current_page_screenshot';

export interface ChromeHostRequest {
  id: string;
  command: ChromeHostCommand;
}

export interface ChromeScreenshot {
  /** Base64. */
  data: string;
  mimeType: string;
  /** The page's address or title. */
  label?: string;
}

export interface ChromeHostResponse {
  id: string;
  ok: boolean;
  error?: string;
  screenshot?: ChromeScreenshot;
}

export const LEASE_FILE_POLL_MS = 50;

export const hostResponseFileFor = (requestFile: string) => `${requestFile}.response.json`;

export const DEVTOOLS_MCP_ENV = {
  CHROME_DEVTOOLS_MCP_NO_UPDATE_CHECKS: '1',
  CHROME_DEVTOOLS_MCP_NO_USAGE_STATISTICS: '1',
};
