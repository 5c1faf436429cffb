/*
 * Describes the three research tools whose handlers are written by hand: the names, texts and
 * input fields that the model sees. The specs hold no logic, and the handlers take their argument
 * types from the schemas, so a renamed field must be changed there as well. Rules that span
 * several fields are stated in the descriptions and enforced by the handlers.
 */
import { type FiberToolSpec, fiberSpec } from '../fiber-tool-spec';
import { fiberCursorField, flag, requiredText, someOf, text, wholeNumber } from './fields';

/**
 * No single field is required, because either linkedinUrl or fullName will do. The handler refuses
 * a call that has neither.
 */
export const socialLookup = fiberSpec({
  name: 'social_lookup',
  vendorPath: '/v1/social-media-lookup/trigger',
  description: `Find a person's Twitter/X and Instagram profiles from their LinkedIn address or their name.
Returns the handles found, with profile data. Identify the person by LinkedIn address or slug (most reliable), or by full name with company. It is an enrichment tool that needs no connected social account. It runs asynchronously and may take a few seconds.`,
  schema: {
    linkedinUrl: text("The person's LinkedIn profile address or slug: the most reliable identifier"),
    fullName: text("The person's full name. Add company and jobTitle to tell namesakes apart."),
    company: text('Current company name'),
    jobTitle: text('Current job title'),
    platforms: someOf(['TWITTER', 'INSTAGRAM'], 'Platforms to search (default: TWITTER)'),
    overallContext: text(
      'Context that helps to pick the right person, such as their role at a company (max 1000 characters)',
    ),
  },
  codeMode: false,
  outputHint: '(trigger/poll — direct only)',
});

/**
 * The timeout message of social_lookup sends the agent here and spells out this tool's name and
 * its ID field. Renaming either means changing that message too.
 */
export const socialLookupPoll = fiberSpec({
  name: 'social_lookup_poll',
  vendorPath: '/v1/social-media-lookup/polling',
  description: `Poll a lookup that social_lookup started, to check one that timed out or to page through its results.
Returns the status ("completed", "processing", "failed") and, when it is done, the profiles found.`,
  schema: {
    socialMediaFinderRunId: requiredText('The run ID that social_lookup reported'),
    cursor: text('Cursor from the previous poll, for the next page'),
    pageSize: wholeNumber(1, 100, 'Results per page'),
  },
  codeMode: false,
  outputHint: '(needs the run id of an earlier call — direct only)',
});

/**
 * The schema cannot express that the modes exclude each other, so the handler counts the subjects
 * given. The modes lead to company-posts, profile-posts, profile-comments and post-comments; the
 * vendorPath here names just the first of them.
 */
export const linkedinGetPosts = fiberSpec({
  name: 'linkedin_get_posts',
  vendorPath: '/v1/linkedin-live-fetch/company-posts',
  description: `Get LinkedIn posts or comments of a company, a person or a post.
Use exactly one mode:
- company: the company's posts
- person: the person's posts
- person with comments true: the comments that the person made
- postId: the comments on that post

Posts come with reactions, comments, shares, captions, images and reshared content; page with cursor. To see a post's comments, pass the activity URN from its result as postId in a second call.`,
  schema: {
    company: text('LinkedIn company slug or page address'),
    person: text('LinkedIn profile slug or address'),
    postId: text('Activity URN of a post ("urn:li:activity:" followed by digits)'),
    comments: flag('With person: the comments they made, instead of their posts'),
    cursor: fiberCursorField,
  },
  codeMode: false,
  outputHint: '(1 tool → 4 egress paths — direct only)',
});

/** These have handlers and egress paths of their own: their `vendorPath` never builds a request. */
export const BESPOKE_SPECS: readonly FiberToolSpec[] = [socialLookup, socialLookupPoll, linkedinGetPosts];
