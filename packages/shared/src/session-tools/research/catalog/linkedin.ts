/*
 * Declares the keyword search over LinkedIn posts as a social spec. Only keywords is required;
 * recency narrows the period, and paging uses a cursor, not the page token of the Instagram and
 * TikTok tools.
 */
import { fiberCursorField, oneOf, requiredText } from './fields';
import { socialSpec } from './social-spec';

export const linkedinPostsSearch = socialSpec({
  name: 'linkedin_posts_search',
  vendorPath: '/v1/linkedin-live-fetch/posts/search',
  description:
    'Search LinkedIn posts by keyword.\nA page holds up to 50 posts, with their engagement and full content.',
  schema: {
    keywords: requiredText(
      'Keywords. Boolean syntax works: exact phrases in quotes, AND, OR, NOT and parentheses.',
    ),
    recency: oneOf(['Day', 'Week', 'Month', 'Quarter', 'HalfYear', 'Year'], 'Only posts of this last period'),
    cursor: fiberCursorField,
  },
  outputHint:
    '{ output: { posts: Array<{ id, text, author, reactions, comments, shares, postedAt, url }>, cursor?: string } }',
});
