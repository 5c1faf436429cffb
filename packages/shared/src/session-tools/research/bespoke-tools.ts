/*
 * Handles the research tools that need more than one fixed request: a lookup that runs in the
 * background, its manual poll, and a LinkedIn tool that chooses among four paths. The lookup
 * starts a run, takes the ID from the answer and polls until the run completes, fails or runs out
 * of attempts. All requests go through handleFiberRequest with the session's ID, and their answers
 * become tool results in one place.
 */
import { tool } from '@ostral/claude-agent-sdk/tools';
import { sleep } from '@ostral/core/async/delay';
import { z } from 'zod';
import type { EgressAnswer } from '../egress-request';
import { errorResult, quotedJsonResult, type ToolResult } from '../tool-result';
import { linkedinGetPosts, socialLookup, socialLookupPoll } from './catalog/bespoke';
import { givenText } from './catalog/filters';
import { handleFiberRequest } from './fiber-request';
import type { ArgsOf, FiberToolSpec } from './fiber-tool-spec';

const SOCIAL_LOOKUP_POLL_INTERVAL_MS = 2000;
/**
 * Fifteen pauses of 2 seconds make 30 seconds of waiting, without the time that the requests take.
 */
const SOCIAL_LOOKUP_MAX_ATTEMPTS = 15;
const POLL_PATH = 'fiber/social-lookup-poll';

/**
 * These schemas check just the field that the code reads. The agent is given the unparsed answer,
 * so no other data is lost.
 */
const startedRun = z.object({ output: z.object({ socialMediaFinderRunId: z.string().min(1) }) });
const polledRun = z.object({ output: z.object({ status: z.string() }) });

function toResult(answer: EgressAnswer): ToolResult {
  return answer.ok ? quotedJsonResult(answer.data) : errorResult(answer.error);
}

async function awaitRun(
  sessionId: string,
  socialMediaFinderRunId: string,
  pause: typeof sleep,
): Promise<ToolResult> {
  for (let attempt = 0; attempt < SOCIAL_LOOKUP_MAX_ATTEMPTS; attempt++) {
    // The pause comes first, because a run that has just started is unlikely to be done.
    await pause(SOCIAL_LOOKUP_POLL_INTERVAL_MS);
    const poll = await handleFiberRequest(sessionId, POLL_PATH, { socialMediaFinderRunId });
    // A failed request ends the wait at once, while a status that cannot be read counts as still
    // running.
    if (!poll.ok) return toResult(poll);
    const status = polledRun.safeParse(poll.data).data?.output.status;
    if (status === 'completed') return toResult(poll);
    // A failed run arrives in a successful answer, so it has to be turned into an error here.
    if (status === 'failed') return errorResult(JSON.stringify(poll.data));
  }
  // The run may still finish after this, so the message names the ID and the tool with which the
  // agent can pick it up.
  const seconds = (SOCIAL_LOOKUP_POLL_INTERVAL_MS * SOCIAL_LOOKUP_MAX_ATTEMPTS) / 1000;
  return errorResult(
    `Social media lookup timed out after ${seconds}s. The profile data may still be processing. Check it with social_lookup_poll and socialMediaFinderRunId "${socialMediaFinderRunId}".`,
  );
}

/**
 * The pause is a parameter, so a caller can go through the polling without real waiting.
 */
export async function handleFiberSocialLookup(
  sessionId: string,
  args: ArgsOf<typeof socialLookup.schema>,
  pause = sleep,
): Promise<ToolResult> {
  const { linkedinUrl, fullName, company, jobTitle, platforms, overallContext } = args;
  if (!linkedinUrl && !fullName)
    return errorResult('Either linkedinUrl or fullName is required for social media lookup.');
  // The LinkedIn address wins when both are given, and the name, company and job title are then
  // not sent.
  const person = linkedinUrl
    ? { inputType: 'linkedinUrl', linkedinUrl }
    : { inputType: 'manual', fullName, company: givenText(company), jobTitle: givenText(jobTitle) };
  const trigger = await handleFiberRequest(sessionId, 'fiber/social-lookup-trigger', {
    person,
    platforms,
    overallContext: givenText(overallContext),
  });
  // A successful answer without a run ID cannot be polled, so it is returned as it came.
  const run = trigger.ok && startedRun.safeParse(trigger.data).data;
  return run ? awaitRun(sessionId, run.output.socialMediaFinderRunId, pause) : toResult(trigger);
}

async function handleFiberSocialLookupPoll(
  sessionId: string,
  args: ArgsOf<typeof socialLookupPoll.schema>,
): Promise<ToolResult> {
  // The cursor has to follow the spread, or the raw value would replace the one from givenText.
  return toResult(
    await handleFiberRequest(sessionId, POLL_PATH, { ...args, cursor: givenText(args.cursor) }),
  );
}

async function handleLinkedinGetPosts(
  sessionId: string,
  { company, person, postId, comments, cursor }: ArgsOf<typeof linkedinGetPosts.schema>,
): Promise<ToolResult> {
  // Empty strings count as not given, so a model that fills unused fields with "" is not refused.
  if ([company, person, postId].filter(Boolean).length > 1)
    return errorResult(
      'Provide exactly one of: company, person, or postId — not multiple. Each selects a different LinkedIn content mode.',
    );
  const fetchPage = async (mode: string, subject: object) =>
    toResult(
      await handleFiberRequest(sessionId, `fiber/linkedin-${mode}`, {
        ...subject,
        cursor: givenText(cursor),
      }),
    );
  if (postId) return fetchPage('post-comments', { contentId: postId });
  // The comments flag matters only together with person. With a company or a post it is ignored.
  if (person) return fetchPage(comments ? 'profile-comments' : 'profile-posts', { identifier: person });
  if (company) return fetchPage('company-posts', { identifier: company });
  return errorResult('Provide one of: company, person, or postId.');
}

/** The tools that do not fit one fixed request per call. */
export function createBespokeTools(sessionId: string) {
  // The shared Shape ties each handler's arguments to the schema of its own spec, so a mismatch is
  // a type error.
  const bind = <Shape extends z.ZodRawShape>(
    { name, description, schema }: FiberToolSpec<Shape>,
    handler: Parameters<typeof tool<Shape>>[3],
  ) => tool(name, description, schema, handler);
  return [
    bind(socialLookup, (args) => handleFiberSocialLookup(sessionId, args)),
    bind(socialLookupPoll, (args) => handleFiberSocialLookupPoll(sessionId, args)),
    bind(linkedinGetPosts, (args) => handleLinkedinGetPosts(sessionId, args)),
  ];
}
