import { existsSync, mkdirSync, readFileSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { ok } from '@ostral/contract/envelope';
import type { ConfigRpc, ToolIcon } from '@ostral/contract/rpc/config';
import { getPreferencesPath, getToolIconsDir } from '@ostral/shared/config/config-dir';
import { atomicWriteFileSync } from '@ostral/shared/files/atomic-write';
import { encodeIconToDataUrl } from '@ostral/shared/icons/encode-icon';
import { loadToolIconConfig } from '@ostral/shared/icons/tool-icons';
import { getLogoUrl } from '@ostral/shared/logos/logo-url';
import { spanSync } from '@ostral/shared/telemetry/spans';
import { z } from 'zod';
import type { BackendFetch } from '../backend/backend-fetch';
import { failureMessage } from '../ipc/failure-message';
import type { Handlers } from '../ipc/handlers';
import { transcribeDictationAudioWithBackend } from './dictation';
import { createVapiRpcs } from './vapi-rpc';

const transcribeParams = z.object({ audioBuffer: z.instanceof(Uint8Array), mimeType: z.string().min(1) });
const logoParams = z.object({ serviceUrl: z.string().min(1), provider: z.string().optional() });
const writeParams = z.object({ content: z.string().min(1) });

function listToolIcons(): ToolIcon[] {
  const folder = getToolIconsDir();
  return (loadToolIconConfig(folder)?.tools ?? []).flatMap(({ icon, ...tool }) => {
    const iconDataUrl = encodeIconToDataUrl(join(folder, icon));
    return iconDataUrl ? [{ ...tool, iconDataUrl }] : [];
  });
}

/** The text is stored as given, provided that it is JSON. */
function writePreferences(content: string): void {
  JSON.parse(content);
  const path = getPreferencesPath();
  mkdirSync(dirname(path), { recursive: true });
  spanSync('disk.write.config', { 'disk.path': path }, () => atomicWriteFileSync(path, content));
}

export function createConfigRpcs({ backendFetch }: { backendFetch: BackendFetch }): Handlers<ConfigRpc> {
  return {
    ...createVapiRpcs(),

    'config.transcribeDictation': async (params) => {
      const { audioBuffer, mimeType } = transcribeParams.parse(params);
      return ok({ text: await transcribeDictationAudioWithBackend(backendFetch, audioBuffer, mimeType) });
    },

    'config.getToolIcons': async () => ok(listToolIcons()),

    'config.getLogoUrl': async (params) => {
      const { serviceUrl, provider } = logoParams.parse(params);
      return ok(getLogoUrl(serviceUrl, provider));
    },

    'config.readPreferences': async () => {
      const path = getPreferencesPath();
      const exists = existsSync(path);
      return ok({ content: exists ? readFileSync(path, 'utf8') : '{}', exists, path });
    },

    'config.writePreferences': async (params) => {
      const { content } = writeParams.parse(params);
      try {
        writePreferences(content);
        return ok({ success: true });
      } catch (error) {
        return ok({ success: false, error: failureMessage(error, 'Unknown error') });
      }
    },
  };
}
