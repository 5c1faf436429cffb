/*
 * Turns the rows of `FIBER_TOOL_SPECS` into callable session tools. A call passes through the
 * row's body builder, the paid request and the row's response shaping, and a failure in either of
 * the first two ends it with an error result. Rows that also appear in `BESPOKE_SPECS` get their
 * tools from `createBespokeTools` instead.
 */
import { tool } from '@ostral/claude-agent-sdk/tools';
import type { SessionToolFamily } from '../tool-family';
import { errorResult, quotedJsonResult } from '../tool-result';
import { createBespokeTools } from './bespoke-tools';
import { BESPOKE_SPECS } from './catalog/bespoke';
import { handleFiberRequest } from './fiber-request';
import type { FiberResponseHandler, FiberToolSpec } from './fiber-tool-spec';
import { FIBER_TOOL_SPECS } from './fiber-tool-specs';
import { slimFiberFlightResponse } from './slimming/flights';
import { slimFiberInvestorResponse } from './slimming/investors';
import { slimFiberRealEstateResponse } from './slimming/real-estate';
import { slimFiberRedditResponse } from './slimming/reddit';
import { slimFiberSearchResponse } from './slimming/search';
import { slimYoutubeTranscript } from './slimming/youtube';

const SLIMMERS = {
  raw: (data: unknown) => data,
  'slim-investor': slimFiberInvestorResponse,
  'slim-real-estate': slimFiberRealEstateResponse,
  'slim-reddit': slimFiberRedditResponse,
  'slim-youtube-transcript': slimYoutubeTranscript,
  'slim-flight': slimFiberFlightResponse,
};

/**
 * `slim-search` is handled apart because its slimmer needs the entity type and the detail flag;
 * the other kinds need the data alone and index `SLIMMERS`.
 */
function applyFiberResponseHandler(handler: FiberResponseHandler, data: unknown): unknown {
  return handler.kind === 'slim-search'
    ? slimFiberSearchResponse(data, handler.entityType, handler.preserveDetailedExperience)
    : SLIMMERS[handler.kind](data);
}

/** The request has been paid for, so a reply that cannot be shaped is passed on whole. */
function applyFiberTransformSafe(spec: FiberToolSpec, data: unknown, args: unknown): unknown {
  try {
    return spec.transformResponse
      ? spec.transformResponse(data, args)
      : applyFiberResponseHandler(spec.responseHandler, data);
  } catch {
    return data;
  }
}

function createFiberTool(spec: FiberToolSpec, sessionId: string) {
  return tool(spec.name, spec.description, spec.schema, async (args) => {
    const built = spec.buildBody?.(args) ?? { body: args };
    // Must come before the request, so that a refused call costs nothing.
    if ('error' in built) return errorResult(built.error);
    // Vendor and path join without a separator because the path starts with a slash, as in
    // `fiber/v1/company-search`.
    const answer = await handleFiberRequest(sessionId, `${spec.vendor}${spec.vendorPath}`, built.body);
    if (!answer.ok) return errorResult(spec.mapError?.(answer.error, args) ?? answer.error);
    return quotedJsonResult(applyFiberTransformSafe(spec, answer.data, args));
  });
}

export const researchTools: SessionToolFamily = {
  gate: 'research',
  codeModeToolNames: FIBER_TOOL_SPECS.filter(({ codeMode }) => codeMode).map(({ name }) => name),
  // Bespoke rows are filtered out by object identity, so both lists must hold the same objects; a
  // copied row would be registered twice. Their names still count in `codeModeToolNames`.
  createTools: ({ sessionId }) => [
    ...FIBER_TOOL_SPECS.filter((spec) => !BESPOKE_SPECS.includes(spec)).map((spec) =>
      createFiberTool(spec, sessionId),
    ),
    ...createBespokeTools(sessionId),
  ],
};
