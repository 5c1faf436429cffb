/*
 * Lists the Twitter/X research tools as rows that go straight through socialSpec, with no handler
 * to slim the answers and no body builder. The cursor field is imported under the short name
 * because it doubles as the schema key: socialSpec looks for exactly that key to decide whether to
 * explain paging, and the service receives it under the same name. Fields and output hints that
 * several rows have in common are defined once at the top.
 */
import { fiberCursorField as cursor, requiredText } from './fields';
import { socialSpec } from './social-spec';

const query = requiredText('Search query. The standard operators work: from:user, #hashtag, min_faves:100');
/**
 * Used by the four rows about an account: its tweets, mentions, followers and following. A change
 * to the wording or the checks affects them all.
 */
const handle = requiredText('Twitter/X handle, with or without "@"');
const tweetId = requiredText("The numeric ID from the tweet's address");

/**
 * Fits the search, the mentions and the replies. Rows whose answers differ, such as the user's own
 * tweets with media and no author, spell out their own hint.
 */
const TWEETS_HINT =
  '{ output: { tweets: Array<{ id, text, author, likes, retweets, replies, createdAt }>, cursor?: string } }';
/**
 * Fits the followed accounts and the retweeters; the followers row has its own hint because it
 * adds the two counts.
 */
const USERS_HINT = '{ output: { users: Array<{ id, username, name, bio }>, cursor?: string } }';

/**
 * A row with a cursor gets "Pass the previous answer's cursor for the next page." in its
 * description. Only the row for a single tweet has none, so nothing about paging is added there.
 */
export const TWITTER_SPECS = [
  socialSpec({
    name: 'twitter_search',
    vendorPath: '/v1/twitter/search',
    description:
      'Search tweets on Twitter/X by keyword, with the standard operators.\nReturns author, text, likes, retweets, replies and times.',
    schema: { query, cursor },
    outputHint: TWEETS_HINT,
  }),
  socialSpec({
    name: 'twitter_user_tweets',
    vendorPath: '/v1/twitter/user-tweets',
    description: "Get a Twitter/X user's recent tweets.\nReturns full text, engagement, times and media.",
    schema: { handle, cursor },
    outputHint:
      '{ output: { tweets: Array<{ id, text, likes, retweets, replies, createdAt, media }>, cursor?: string } }',
  }),
  socialSpec({
    name: 'twitter_user_mentions',
    vendorPath: '/v1/twitter/user-mentions',
    description:
      'Get tweets that mention a Twitter/X user.\nFor brand monitoring, audience listening and reply triage.',
    schema: { handle, cursor },
    outputHint: TWEETS_HINT,
  }),
  socialSpec({
    name: 'twitter_user_followers',
    vendorPath: '/v1/twitter/user-followers',
    description:
      "List a Twitter/X user's followers, with their follower and following counts.\nFor audience analysis and competitor research.",
    schema: { handle, cursor },
    outputHint:
      '{ output: { users: Array<{ id, username, name, bio, followerCount, followingCount }>, cursor?: string } }',
  }),
  socialSpec({
    name: 'twitter_user_following',
    vendorPath: '/v1/twitter/user-following',
    description: 'List the accounts that a Twitter/X user follows.\nFor discovery and network mapping.',
    schema: { handle, cursor },
    outputHint: USERS_HINT,
  }),
  socialSpec({
    name: 'twitter_tweet_details',
    vendorPath: '/v1/twitter/tweet-details',
    description:
      'Get one tweet in full: text, author, likes, retweets, replies, quotes, times and media.\nFor auditing a tweet, or reading it before replying or quoting.',
    schema: { tweetId },
    outputHint:
      '{ output: { tweet: { id, text, author, likes, retweets, replies, quotes, createdAt, media } } }',
  }),
  socialSpec({
    name: 'twitter_tweet_retweeters',
    vendorPath: '/v1/twitter/tweet-retweeters',
    description: 'List the users who retweeted a tweet.\nFor engagement analysis.',
    schema: { tweetId, cursor },
    outputHint: USERS_HINT,
  }),
  socialSpec({
    name: 'twitter_tweet_quotes',
    vendorPath: '/v1/twitter/tweet-quotes',
    description: 'Get the quote tweets of a tweet.\nFor sentiment and conversation tracking.',
    schema: { tweetId, cursor },
    outputHint:
      '{ output: { tweets: Array<{ id, text, author, likes, retweets, replies }>, cursor?: string } }',
  }),
  socialSpec({
    name: 'twitter_tweet_replies',
    vendorPath: '/v1/twitter/tweet-replies',
    description: 'Get the replies to a tweet.\nFor reading a conversation and reply triage.',
    schema: { tweetId, cursor },
    outputHint: TWEETS_HINT,
  }),
];
