/*
 * Sends a research tool's body as a JSON post through the shared egress service, with the wording
 * for Fiber failures.
 */
import { askEgressService, type EgressAnswer, type EgressService, jsonPost } from '../egress-request';
import type { FiberToolSpec } from './fiber-tool-spec';

const FIBER: EgressService = {
  family: 'fiber',
  signedOut: 'Fiber tools require managed backend authentication.',
  action: 'Fiber API request',
  target: 'Fiber API',
  refusal: 'Fiber API error',
};

/** The one request that every research tool makes. Never rejects. */
export function handleFiberRequest(
  sessionId: string,
  path: `${FiberToolSpec['vendor']}/${string}`,
  body: object,
): Promise<EgressAnswer> {
  // The path must come without a leading slash, since the prefix already ends in one.
  return askEgressService(FIBER, sessionId, `/api/v1/egress/${path}`, jsonPost(body));
}
