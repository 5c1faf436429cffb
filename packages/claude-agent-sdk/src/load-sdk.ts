import { createRequire } from 'node:module';

const require = createRequire(import.meta.url);

/** Loads at the first call. It takes a good part of a start, and the first window needs nothing of it. */
export function loadSdk(): typeof import('@anthropic-ai/claude-agent-sdk') {
  return require('@anthropic-ai/claude-agent-sdk');
}
