import type { VapiDiscovery } from '@ostral/core/phone/vapi-discovery';

export interface ToolIcon {
  id: string;
  displayName: string;
  iconDataUrl: string;
  commands: string[];
}

/** The key itself never reaches a page. */
export interface VapiApiKeyStatus {
  configured: boolean;
  fingerprint: string | null;
}

export interface ConfigRpc {
  'config.transcribeDictation': {
    params: { audioBuffer: Uint8Array; mimeType: string };
    result: { text: string };
  };
  'config.getToolIcons': { params: void; result: ToolIcon[] };
  'config.getLogoUrl': { params: { serviceUrl: string; provider?: string }; result: string | null };
  'config.readPreferences': { params: void; result: { content: string; exists: boolean; path: string } };
  'config.writePreferences': {
    params: { content: string };
    result: { success: true } | { success: false; error: string };
  };
  'config.saveVapiApiKey': {
    params: { apiKey: string };
    result: { discovery: VapiDiscovery; apiKeyStatus: VapiApiKeyStatus };
  };
  'config.getVapiApiKeyStatus': { params: void; result: VapiApiKeyStatus };
  'config.discoverVapiAccount': { params: void; result: VapiDiscovery };
}
