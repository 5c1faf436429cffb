import {
  getDefaultModelForConnection,
  getDefaultModelsForConnection,
} from '@ostral/core/llm-connections/connection-models';
import { getLlmConnectionTemplateSlug } from '@ostral/core/llm-connections/connection-slug';
import type { LlmConnection } from '@ostral/core/llm-connections/llm-connection';
import {
  createManagedMiniMaxConnection,
  MINIMAX_CONNECTION_SLUG,
  SAIL_BASE_URL,
  SAIL_CONNECTION_SLUG,
  SAIL_DEFAULT_MODEL,
  SAIL_MODELS,
} from '@ostral/core/llm-connections/provider-presets';
import { OPUS_MODEL_ID } from '@ostral/core/models/model-registry';

/** Gateways that have names of their own for Anthropic's models. */
const RENAMING_GATEWAYS = ['openrouter.ai', 'ai-gateway.vercel.sh'];

interface TemplateOptions {
  /** The managed model proxy. */
  proxyUrl: string;
  /** A custom endpoint. It only decides the kind of connection; the caller stores it. */
  baseUrl?: string | null;
}

const isRenamingGateway = (baseUrl: string) => RENAMING_GATEWAYS.includes(URL.parse(baseUrl)?.hostname ?? '');

function templateFor(
  templateSlug: string,
  { proxyUrl, baseUrl }: TemplateOptions,
): Omit<LlmConnection, 'slug' | 'createdAt'> {
  switch (templateSlug) {
    case 'claude-max':
      return { name: 'Claude Max', providerType: 'anthropic', authType: 'oauth' };
    case 'managed-claude':
      return {
        name: 'Claude (Managed by Ostral)',
        providerType: 'anthropic',
        authType: 'managed',
        baseUrl: proxyUrl,
      };
    case MINIMAX_CONNECTION_SLUG:
      return createManagedMiniMaxConnection(proxyUrl, Date.now());
    case SAIL_CONNECTION_SLUG:
      return {
        name: 'Sail',
        providerType: 'anthropic_compat',
        authType: 'api_key_with_endpoint',
        baseUrl: SAIL_BASE_URL,
        models: [...SAIL_MODELS],
        defaultModel: SAIL_DEFAULT_MODEL,
      };
    default:
      return baseUrl
        ? {
            name: 'Custom Anthropic-Compatible',
            providerType: 'anthropic_compat',
            authType: 'api_key_with_endpoint',
            ...(!isRenamingGateway(baseUrl) && {
              models: getDefaultModelsForConnection('anthropic'),
              defaultModel: OPUS_MODEL_ID,
            }),
          }
        : { name: 'Anthropic (API Key)', providerType: 'anthropic', authType: 'api_key' };
  }
}

/** A new record from the template that the slug names; "sail-2" gives "Sail 2". Nothing is stored. */
export function createBuiltInConnection(slug: string, options: TemplateOptions): LlmConnection {
  const template = templateFor(getLlmConnectionTemplateSlug(slug), options);
  // A longer number is the time at which the settings made the slug, and means nothing to the user.
  const copyNumber = /-(\d{1,3})$/.exec(slug)?.[1];
  return {
    ...template,
    slug,
    name: copyNumber ? `${template.name} ${copyNumber}` : template.name,
    models: template.models ?? getDefaultModelsForConnection(template.providerType),
    defaultModel: template.defaultModel ?? getDefaultModelForConnection(template.providerType),
    createdAt: Date.now(),
  };
}
