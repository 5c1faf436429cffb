/*
 * Declares the Instagram and TikTok research tools as two lists of specs, one for each platform.
 * The entries are plain data handed to socialSpec: a name, a service path, a description for the
 * agent, a schema and a hint of the answer's shape. Fields shared by several tools are defined
 * once and put into the schemas by shorthand, so the names of these constants are also the
 * argument names that the agent uses. Tools that return a list take an optional nextPageToken and
 * show one in their hint; those for a single profile, post or video do not.
 */
import { nextPageTokenField as nextPageToken, requiredText } from './fields';
import { socialSpec } from './social-spec';

/**
 * Shared by the profile, posts, Reels and videos tools of both platforms, so a change to its text
 * or rules reaches them all. The "@" is neither required nor removed here.
 */
const handle = requiredText('The account\'s handle, with or without "@"');
/**
 * Validation asks only that the text is not empty; the description is what tells the agent to give
 * a full address and not a shortcode. The same holds for videoUrl.
 */
const postUrl = requiredText('Full address of an Instagram post or Reel');
const videoUrl = requiredText('Full address of a TikTok video');

/**
 * Shared by tiktok_user_videos and tiktok_trending_feed, whose hints are the same. The keyword and
 * hashtag searches write out their own, since their videos carry an author and no duration. It is
 * only text: changing it changes what the agent expects and not what is returned.
 */
const VIDEOS_HINT =
  '{ output: { videos: Array<{ id, url, caption, likeCount, viewCount, durationSeconds, thumbnailUrl, createdAt }>, nextPageToken?: string } }';

/**
 * The descriptions steer the agent between tools by name: instagram_user_posts sends it to
 * instagram_user_reels for Reels. Renaming a tool therefore means searching the descriptions as
 * well. The hints also differ by one key, "posts" against "reels", although the items inside have
 * the same fields.
 */
export const INSTAGRAM_SPECS = [
  socialSpec({
    name: 'instagram_profile',
    vendorPath: '/v1/instagram/profile',
    description:
      'Get a public Instagram profile.\nReturns bio, follower, following and post counts, business, verified and private flags, profile image and external link. For creator, brand or account research.',
    schema: { handle },
    outputHint:
      '{ output: { handle, bio, followerCount, followingCount, postCount, isBusiness, isVerified, isPrivate, profileImageUrl, externalUrl } }',
  }),
  socialSpec({
    name: 'instagram_user_posts',
    vendorPath: '/v1/instagram/user-posts',
    description:
      "Get an Instagram account's recent public posts.\nReturns captions, like, comment and play counts, thumbnails, times and shortcodes. For Reels, use instagram_user_reels instead.",
    schema: { handle, nextPageToken },
    outputHint:
      '{ output: { posts: Array<{ shortcode, caption, likeCount, commentCount, playCount, thumbnailUrl, takenAt }>, nextPageToken?: string } }',
  }),
  socialSpec({
    name: 'instagram_user_reels',
    vendorPath: '/v1/instagram/user-reels',
    description:
      "Get an Instagram account's recent public Reels.\nReturns captions, like, comment and play counts, thumbnails, times and shortcodes. For Reels research and trend checks.",
    schema: { handle, nextPageToken },
    outputHint:
      '{ output: { reels: Array<{ shortcode, caption, likeCount, commentCount, playCount, thumbnailUrl, takenAt }>, nextPageToken?: string } }',
  }),
  socialSpec({
    name: 'instagram_post_details',
    vendorPath: '/v1/instagram/post-details',
    description:
      'Get one Instagram post or Reel.\nReturns caption, engagement counts, media type, thumbnail, shortcode and publication time. Use it before summarising or commenting on a post.',
    schema: { postUrl },
    outputHint:
      '{ output: { shortcode, caption, likeCount, commentCount, mediaType, thumbnailUrl, takenAt } }',
  }),
  socialSpec({
    name: 'instagram_post_comments',
    vendorPath: '/v1/instagram/post-comments',
    description:
      'Get the public comments on an Instagram post or Reel, with authors and times.\nFor audience response and sentiment.',
    schema: { postUrl, nextPageToken },
    outputHint: '{ output: { comments: Array<{ id, text, author, createdAt }>, nextPageToken?: string } }',
  }),
];

/**
 * The two searches both call their argument query but define it in place, because one expects free
 * text and the other a hashtag. In the hint of tiktok_search, users is optional, as its query text
 * warns. tiktok_trending_feed has no required argument, so an empty call is valid and asks for the
 * first page.
 */
export const TIKTOK_SPECS = [
  socialSpec({
    name: 'tiktok_search',
    vendorPath: '/v1/tiktok/unified-search',
    description:
      'Search TikTok for videos and users by keyword.\nReturns captions or profile data, engagement, addresses, thumbnails and times. For content and creator discovery and trend scouting.',
    schema: {
      query: requiredText('Search text. The answer holds videos and, when available, users.'),
      nextPageToken,
    },
    outputHint:
      '{ output: { videos: Array<{ id, url, caption, author, likeCount, viewCount, thumbnailUrl, createdAt }>, users?: Array<object>, nextPageToken?: string } }',
  }),
  socialSpec({
    name: 'tiktok_hashtag_search',
    vendorPath: '/v1/tiktok/search-hashtag',
    description:
      "Get TikTok videos for a hashtag, with the hashtag's data when available.\nUse it when the user names a hashtag or wants hashtag trends.",
    schema: { query: requiredText('A hashtag, with or without "#"'), nextPageToken },
    outputHint:
      '{ output: { videos: Array<{ id, url, caption, author, likeCount, viewCount, thumbnailUrl, createdAt }>, nextPageToken?: string } }',
  }),
  socialSpec({
    name: 'tiktok_profile',
    vendorPath: '/v1/tiktok/profile',
    description:
      'Get a public TikTok profile.\nReturns bio, follower, following and video counts, total likes, verified and private flags, profile image and external link.',
    schema: { handle },
    outputHint:
      '{ output: { handle, bio, followerCount, followingCount, videoCount, likeCount, isVerified, isPrivate, profileImageUrl, externalUrl } }',
  }),
  socialSpec({
    name: 'tiktok_user_videos',
    vendorPath: '/v1/tiktok/user-videos',
    description:
      "Get a TikTok account's recent public videos.\nReturns captions, engagement, durations, thumbnails, addresses and times.",
    schema: { handle, nextPageToken },
    outputHint: VIDEOS_HINT,
  }),
  socialSpec({
    name: 'tiktok_video_details',
    vendorPath: '/v1/tiktok/video-details',
    description:
      'Get one TikTok video.\nReturns caption, engagement, duration, thumbnail, address and publication time. Use it before summarising or analysing a video.',
    schema: { videoUrl },
    outputHint:
      '{ output: { id, url, caption, likeCount, viewCount, durationSeconds, thumbnailUrl, createdAt } }',
  }),
  socialSpec({
    name: 'tiktok_video_comments',
    vendorPath: '/v1/tiktok/video-comments',
    description:
      'Get the public comments on a TikTok video, with authors, like and reply counts and times.\nFor audience response and sentiment.',
    schema: { videoUrl, nextPageToken },
    outputHint:
      '{ output: { comments: Array<{ id, text, author, likeCount, replyCount, createdAt }>, nextPageToken?: string } }',
  }),
  socialSpec({
    name: 'tiktok_trending_feed',
    vendorPath: '/v1/tiktok/trending-feed',
    description:
      "Get TikTok's current trending feed.\nFor broad trend scouting when the user gave no keyword or hashtag.",
    schema: { nextPageToken },
    outputHint: VIDEOS_HINT,
  }),
];
