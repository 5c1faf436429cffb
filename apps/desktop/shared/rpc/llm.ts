import type { ModelSelectionOption } from '@ostral/core/models/model-registry';

/** A refused key or a dead server is an answer, not a failed request. `error` is meant for the user. */
export type LlmOutcome<Data = unknown> = ({ success: true } & Data) | { success: false; error: string };

/** Makes the connection from the template that its slug names, or changes the one that exists. */
export interface LlmConnectionSetup {
  slug: string;
  name?: string;
  /** The API key, or the access token of an OAuth connection. */
  credential?: string;
  /** Empty or null removes a custom endpoint. */
  baseUrl?: string | null;
  defaultModel?: string | null;
  models?: ModelSelectionOption[] | null;
}

export interface LlmApiTest {
  apiKey: string;
  baseUrl?: string;
  models?: string[];
}

export interface LlmRpc {
  'llm.test': { params: { slug: string }; result: LlmOutcome };
  'llm.setDefault': { params: { slug: string }; result: LlmOutcome };
  'llm.setup': { params: LlmConnectionSetup; result: LlmOutcome };
  /** Tries a key before anything is stored. */
  'llm.testApi': { params: LlmApiTest; result: LlmOutcome };
  'llm.startOAuth': { params: void; result: LlmOutcome<{ authUrl: string }> };
  'llm.exchangeOAuthCode': { params: { code: string; slug?: string }; result: LlmOutcome };
}
