import type { UserPreferences } from '@ostral/core/config/user-preferences';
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
  'config.readPreferences': { params: void; result: UserPreferences };
  /** Takes the changed members alone, as the file has other writers. An empty text removes one. */
  'config.writePreferences': { params: UserPreferences; result: void };
  'config.saveVapiApiKey': {
    params: { apiKey: string };
    result: { discovery: VapiDiscovery; apiKeyStatus: VapiApiKeyStatus };
  };
  'config.getVapiApiKeyStatus': { params: void; result: VapiApiKeyStatus };
  'config.discoverVapiAccount': { params: void; result: VapiDiscovery };
}
