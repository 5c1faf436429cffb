/*
 * Lists the Reddit research tools as a table of rows, each with a name, a path, a schema and a
 * hint about the output. Every row passes through redditSpec, which sets the slimming handler, and
 * then through socialSpec, which extends the description. There is no body builder, as the
 * arguments are posted as they are; the schema keys are therefore also the field names that the
 * service receives.
 */
import { nextPageTokenField as nextPageToken, oneOf, requiredText } from './fields';
import { socialSpec } from './social-spec';

const query = requiredText('Search query');
const subreddit = requiredText('A subreddit\'s name, its "r/" form or its full address');
/**
 * The sort fields are written out in each row instead of being shared like this one, because their
 * choices differ: only the subreddit listing offers "best" and "rising", and the search across all
 * subreddits has no "hot".
 */
const timeframe = oneOf(['all', 'day', 'week', 'month', 'year'], 'Time window');

/**
 * For the two rows that stay within one subreddit, so the posts carry no subreddit field. The
 * search across all subreddits has its own hint that includes it.
 */
const POSTS_HINT =
  'slimmed: { output: { posts: Array<{ id, title, author, bodyExcerpt, score, commentCount, permalink, createdAt }>, nextPageToken?: string } }';

/**
 * The handler comes after the spread, so it wins over one that a row might bring itself.
 */
const redditSpec: typeof socialSpec = (row) =>
  socialSpec({ ...row, responseHandler: { kind: 'slim-reddit' } });

/**
 * The key nextPageToken in a schema makes socialSpec add the sentence on paging. The details row
 * has only a subreddit, so its description gains just the note that no connected account is
 * needed.
 */
export const REDDIT_SPECS = [
  redditSpec({
    name: 'reddit_search',
    vendorPath: '/v1/reddit/search',
    description:
      'Search Reddit posts across all subreddits.\nReturns author, subreddit, body excerpt, score, comment count, times and permalink. For market and customer discovery, sentiment checks and finding posts to inspect further.',
    schema: {
      query,
      sort: oneOf(['relevance', 'new', 'top', 'comment_count'], 'Sort order (default: relevance)'),
      timeframe,
      nextPageToken,
    },
    outputHint:
      'slimmed: { output: { posts: Array<{ id, title, author, subreddit, bodyExcerpt, score, commentCount, permalink, createdAt }>, nextPageToken?: string } }',
  }),
  redditSpec({
    name: 'reddit_subreddit_search',
    vendorPath: '/v1/reddit/subreddit/search',
    description: 'Search the posts of one subreddit.',
    schema: {
      subreddit,
      query,
      sort: oneOf(['relevance', 'hot', 'top', 'new', 'comment_count'], 'Sort order (default: relevance)'),
      timeframe,
      nextPageToken,
    },
    outputHint: POSTS_HINT,
  }),
  redditSpec({
    name: 'reddit_subreddit_posts',
    vendorPath: '/v1/reddit/subreddit/posts',
    description:
      "List a subreddit's posts by best, hot, new, top or rising.\nFor monitoring it and reading recent or top posts.",
    schema: {
      subreddit,
      sort: oneOf(
        ['best', 'hot', 'new', 'top', 'rising'],
        'Sort order (default: hot). The timeframe applies only to "top".',
      ),
      timeframe,
      nextPageToken,
    },
    outputHint: POSTS_HINT,
  }),
  redditSpec({
    name: 'reddit_post_comments',
    vendorPath: '/v1/reddit/post/comments',
    description:
      'Get a Reddit post with its comments.\nThe comments are a flat, depth-first list; rebuild reply threads from parentCommentId. Use it after finding a post.',
    schema: {
      postUrlOrId: requiredText(
        'The full address or permalink of the post, or its "t3_" ID from a Reddit result',
      ),
      nextPageToken,
    },
    outputHint:
      'slimmed: { output: { post: object, comments: Array<{ id, author, body, score, parentCommentId, createdAt }>, nextPageToken?: string } }',
  }),
  redditSpec({
    name: 'reddit_subreddit_details',
    vendorPath: '/v1/reddit/subreddit/details',
    description:
      "Get a subreddit's subscriber count, weekly activity, description, rules, icon and creation date.\nUse it before analysing a subreddit.",
    schema: { subreddit },
    outputHint:
      'slimmed: { output: { name, subscriberCount, activeUserCount, description, rules, iconUrl, createdAt } }',
  }),
];
