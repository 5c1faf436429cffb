/*
 * Cuts Reddit replies down to the fields worth reading and bounds their free text. Posts, comments
 * and subreddits each have a keep list, and one function serves every reply shape, since a shaper
 * runs only where its field is present. Subreddit descriptions and rules need more work because
 * they may be structured, and are turned into plain text first.
 */
import { isRecord } from '@ostral/core/json/is-record';
import { firstNonBlankString } from '@ostral/core/json/loose-values';
import { truncate } from '@ostral/core/text/truncate';
import { cut, each, keeping, reshape, type Shaper, shapeOutput } from './shapers';

const MAX_REDDIT_POST_BODY_CHARS = 700;
const MAX_REDDIT_COMMENT_BODY_CHARS = 700;
const MAX_REDDIT_SUBREDDIT_DESCRIPTION_CHARS = 1200;
const MAX_REDDIT_SUBREDDIT_RULES_CHARS = 2500;
const MAX_REDDIT_STRUCTURED_TEXT_ITEM_CHARS = 300;

const REDDIT_POST_KEEP_FIELDS = [
  'id',
  'title',
  'author',
  'subreddit',
  'bodyText',
  'url',
  'permalink',
  'score',
  'upvoteRatio',
  'commentCount',
  'thumbnailUrl',
  'publishedAt',
  'isVideo',
  'isOver18',
  'isSpoiler',
];
const REDDIT_COMMENT_KEEP_FIELDS = [
  'id',
  'parentCommentId',
  'author',
  'bodyText',
  'score',
  'publishedAt',
  'replyCount',
  'permalink',
];
const REDDIT_SUBREDDIT_KEEP_FIELDS = [
  'id',
  'name',
  'title',
  'description',
  'subscriberCount',
  'weeklyActiveUserCount',
  'weeklyContributionCount',
  'iconUrl',
  'headerImageUrl',
  'rules',
  'createdAt',
];

/**
 * Joins a name and a description, as in 'Kind: Be so'; if one is missing, the other stands without
 * the colon. Anything without usable text gives an empty string, which the caller filters out or
 * replaces.
 */
function summarizeStructuredText(value: unknown): string {
  if (typeof value === 'string') return value;
  if (!isRecord(value)) return '';
  const name = firstNonBlankString(value.shortName, value.short_name, value.title, value.name);
  const description = firstNonBlankString(value.description, value.body, value.markdown);
  return [name, description].filter(Boolean).join(': ');
}

/** Descriptions and rules arrive as text, as one object or as a list of them, and leave as bounded text. */
function slimStructuredTextField(limit: number): Shaper {
  return (value) => {
    // Strings are cut directly, while null, numbers and booleans pass through unchanged.
    if (typeof value !== 'object' || value === null) return cut(limit)(value);
    // Each list item is cut to 300 characters before joining, so one long rule cannot use up the
    // whole limit. Empty items are filtered out and leave no blank lines.
    const summary = Array.isArray(value)
      ? value
          .map((item) => truncate(summarizeStructuredText(item), MAX_REDDIT_STRUCTURED_TEXT_ITEM_CHARS))
          .filter(Boolean)
          .join('\n')
      : summarizeStructuredText(value);
    // An object with none of the known keys is shown as its JSON instead of being lost: `{ other:
    // 1 }` becomes '{"other":1}'. An empty list likewise becomes '[]'.
    return truncate(summary || JSON.stringify(value), limit);
  };
}

const slimRedditPost = keeping(REDDIT_POST_KEEP_FIELDS, { bodyText: cut(MAX_REDDIT_POST_BODY_CHARS) });
const slimRedditComment = keeping(REDDIT_COMMENT_KEEP_FIELDS, {
  bodyText: cut(MAX_REDDIT_COMMENT_BODY_CHARS),
});
const slimRedditSubreddit = keeping(REDDIT_SUBREDDIT_KEEP_FIELDS, {
  description: slimStructuredTextField(MAX_REDDIT_SUBREDDIT_DESCRIPTION_CHARS),
  rules: slimStructuredTextField(MAX_REDDIT_SUBREDDIT_RULES_CHARS),
});

/**
 * `posts` and `comments` are lists, while `post` and `subreddit` are single objects, so only the
 * first two are wrapped in `each`.
 */
export function slimFiberRedditResponse(reply: unknown): unknown {
  return shapeOutput(reply, (output) =>
    reshape(output, {
      posts: each(slimRedditPost),
      comments: each(slimRedditComment),
      post: slimRedditPost,
      subreddit: slimRedditSubreddit,
    }),
  );
}
