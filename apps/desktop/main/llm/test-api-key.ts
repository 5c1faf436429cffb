/*
 * Tests a key and endpoint as entered, before a connection exists for them. Blank input is cleaned
 * up first, then a client is built and either the named models or one default model is tried. What
 * the client throws is logged in shortened form and turned into a refusal with a readable message.
 */
import type { LlmApiTest, LlmOutcome } from '@ostral/contract/rpc/llm';
import { toErrorMessage } from '@ostral/core/errors/error-message';
import { OPUS_MODEL_ID } from '@ostral/core/models/model-registry';
import {
  KEYLESS_PLACEHOLDER,
  usesAnthropicApiKeyHeaderForBaseUrl,
} from '@ostral/shared/auth/connection-auth';
import { createAnthropicClient } from '@ostral/shared/llm/anthropic-client';
import { ipcLog } from '@ostral/shared/logging/logger';
import { refused, SUCCEEDED } from './outcome';
import { describeApiKeyTestFailure } from './test-failures';
import { sendValidationRequest, validateModels } from './validation-request';

/** Tries a key and an endpoint without storing either. With no model named, the endpoint has to know Anthropic's. */
export async function testApiKey(params: LlmApiTest): Promise<LlmOutcome> {
  const apiKey = params.apiKey.trim();
  const baseUrl = params.baseUrl?.trim();
  // Trims and drops blanks in one pass, because flatMap flattens an empty array to nothing: " a "
  // and "" give just "a".
  const models = params.models?.flatMap((model) => model.trim() || []) ?? [];
  if (!apiKey && !baseUrl) return refused('API key is required');
  try {
    const kind = baseUrl && !usesAnthropicApiKeyHeaderForBaseUrl(baseUrl) ? 'authToken' : 'apiKey';
    const client = createAnthropicClient({ kind, value: apiKey || KEYLESS_PLACEHOLDER }, baseUrl);
    // The await keeps a rejection inside this try; a bare return would let it escape the catch.
    if (models.length > 0) return await validateModels(client, models);
    await sendValidationRequest(client, OPUS_MODEL_ID);
    return SUCCEEDED;
  } catch (error) {
    ipcLog.error(`[testApiConnection] Error: ${toErrorMessage(error).slice(0, 500)}`);
    return refused(describeApiKeyTestFailure(error, OPUS_MODEL_ID));
  }
}
