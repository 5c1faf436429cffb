/*
 * Answers the config calls that pages make for dictation, tool icons, logos and preferences, and
 * merges in the Vapi calls. Handlers that take parameters parse them first, so malformed input
 * rejects before anything is sent or written. Results are wrapped in the shared success envelope.
 */
import { join } from 'node:path';
import { ok } from '@ostral/contract/envelope';
import type { ConfigRpc, ToolIcon } from '@ostral/contract/rpc/config';
import { getPreferencesPath, getToolIconsDir } from '@ostral/shared/config/config-dir';
import { loadPreferences, updatePreferences, userPreferencesSchema } from '@ostral/shared/config/preferences';
import { encodeIconToDataUrl } from '@ostral/shared/icons/encode-icon';
import { loadToolIconConfig } from '@ostral/shared/icons/tool-icons';
import { getLogoUrl } from '@ostral/shared/logos/logo-url';
import { spanSync } from '@ostral/shared/telemetry/spans';
import { z } from 'zod';
import type { BackendFetch } from '../backend/backend-fetch';
import type { Handlers } from '../ipc/handlers';
import { transcribeDictationAudioWithBackend } from './dictation';
import { createVapiRpcs } from './vapi-rpc';

/**
 * An empty recording passes this check, but an empty MIME type does not.
 */
const transcribeParams = z.object({ audioBuffer: z.instanceof(Uint8Array), mimeType: z.string().min(1) });
const logoParams = z.object({ serviceUrl: z.string().min(1), provider: z.string().optional() });

/**
 * Replaces each tool's icon file name with a data URL, so that a page needs no access to the
 * folder. No icon configuration gives an empty list.
 */
function listToolIcons(): ToolIcon[] {
  const folder = getToolIconsDir();
  return (loadToolIconConfig(folder)?.tools ?? []).flatMap(({ icon, ...tool }) => {
    const iconDataUrl = encodeIconToDataUrl(join(folder, icon));
    // An empty array makes flatMap drop a tool whose icon cannot be encoded, and the others are
    // still listed.
    return iconDataUrl ? [{ ...tool, iconDataUrl }] : [];
  });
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

    'config.readPreferences': async () => ok(loadPreferences()),

    'config.writePreferences': async (params) => {
      const changes = userPreferencesSchema.parse(params);
      // Only the changes are handed over, and fields that the page did not send stay in the file.
      // The span covers the disk write.
      spanSync('disk.write.config', { 'disk.path': getPreferencesPath() }, () => updatePreferences(changes));
      return ok();
    },
  };
}
