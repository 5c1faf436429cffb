import type { LlmApiTest, LlmConnectionSetup } from '@ostral/contract/rpc/llm';
import type { LlmConnection } from '@ostral/core/llm-connections/llm-connection';
import {
  isMiniMaxConnection,
  isSailConnection,
  SAIL_BASE_URL,
  SAIL_DEFAULT_MODEL,
  SAIL_MODELS,
} from '@ostral/core/llm-connections/provider-presets';
import { getModelOptionId } from '@ostral/core/models/model-registry';

export type SetupMethod = 'pick' | 'oauth' | 'api_key' | 'sail';

export interface LlmConnectionSetupState {
  /** The connection whose credentials are being entered again; none for a new one. */
  editing?: LlmConnection;
  method: SetupMethod;
  apiKey: string;
  baseUrl: string;
  name: string;
  oauthWaitingForCode: boolean;
  /** Of the request of the view that is shown. */
  status: 'idle' | 'testing' | 'saving';
  error: string;
}

type SetupAction =
  | { type: 'set-method'; method: SetupMethod }
  | { type: 'set-api-key' | 'set-base-url' | 'set-name'; value: string }
  | { type: 'testing' | 'saving' | 'oauth-waiting-for-code' | 'oauth-code-back' }
  | { type: 'failed'; error: string };

const AT_REST = { status: 'idle', error: '' } as const;

function methodFor(connection: LlmConnection): SetupMethod {
  if (connection.authType === 'oauth') return 'oauth';
  if (connection.authType === 'managed' || isMiniMaxConnection(connection)) return 'pick';
  return isSailConnection(connection) ? 'sail' : 'api_key';
}

export function initialSetupState(connection: LlmConnection | undefined): LlmConnectionSetupState {
  const method = connection ? methodFor(connection) : 'pick';
  // A managed connection keeps no credential, so one entered in its place makes a connection of its own.
  const editing = connection?.authType === 'managed' ? undefined : connection;
  return {
    ...AT_REST,
    editing,
    method,
    apiKey: '',
    name: editing?.name ?? '',
    baseUrl: editing?.baseUrl || (method === 'sail' ? SAIL_BASE_URL : ''),
    oauthWaitingForCode: false,
  };
}

export function setupReducer(state: LlmConnectionSetupState, action: SetupAction): LlmConnectionSetupState {
  switch (action.type) {
    case 'set-method': {
      // What was typed for one provider would send its key to the other.
      const preset =
        (action.method === 'sail' && { name: 'Sail', baseUrl: SAIL_BASE_URL, apiKey: '' }) ||
        (state.method === 'sail' && { name: '', baseUrl: '', apiKey: '' });
      return { ...state, ...AT_REST, ...preset, method: action.method, oauthWaitingForCode: false };
    }
    case 'set-api-key':
      return { ...state, apiKey: action.value, error: '' };
    case 'set-base-url':
      return { ...state, baseUrl: action.value };
    case 'set-name':
      return { ...state, name: action.value };
    case 'testing':
    case 'saving':
      return { ...state, status: action.type, error: '' };
    case 'failed':
      return { ...state, status: 'idle', error: action.error };
    case 'oauth-waiting-for-code':
      return { ...state, ...AT_REST, oauthWaitingForCode: true };
    case 'oauth-code-back':
      return { ...state, ...AT_REST, oauthWaitingForCode: false };
  }
}

function modelsToTest({ method, editing }: LlmConnectionSetupState): string[] | undefined {
  if (method === 'sail') return [SAIL_DEFAULT_MODEL];
  const ids = editing?.models?.map(getModelOptionId).filter(Boolean);
  if (ids?.length) return ids;
  return editing?.defaultModel ? [editing.defaultModel] : undefined;
}

export function keyTestOf(state: LlmConnectionSetupState): LlmApiTest {
  const baseUrl = state.baseUrl.trim();
  return { apiKey: state.apiKey.trim(), ...(baseUrl && { baseUrl, models: modelsToTest(state) }) };
}

export function keySetupOf({
  editing,
  method,
  apiKey,
  name,
  baseUrl,
}: LlmConnectionSetupState): LlmConnectionSetup {
  const isSail = method === 'sail';
  // A Sail connection that only gets a new key keeps the model that was chosen for it.
  const needsModels = isSail && !(editing && isSailConnection(editing));
  return {
    slug: editing?.slug ?? `${isSail ? 'sail' : 'anthropic-api'}-${Date.now()}`,
    credential: apiKey.trim(),
    name: name.trim() || undefined,
    // Sent even when empty: the key must be stored for the host it was tested at, not for the previous one.
    baseUrl: baseUrl.trim(),
    ...(needsModels && { models: [...SAIL_MODELS], defaultModel: SAIL_DEFAULT_MODEL }),
  };
}
