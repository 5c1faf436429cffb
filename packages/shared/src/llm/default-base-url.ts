import { ANTHROPIC_API_URL } from '@ostral/core/llm-connections/endpoint';

/** A stand-in for Anthropic's own endpoint, such as a company's gateway. */
export function getAnthropicUrlOverride(): string | undefined {
  return process.env.OSTRAL_ANTHROPIC_URL?.trim() || undefined;
}

/** Where a connection without a base URL leads. */
export function getDefaultAnthropicUrl(): string {
  return getAnthropicUrlOverride() ?? ANTHROPIC_API_URL;
}
