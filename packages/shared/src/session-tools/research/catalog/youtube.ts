/*
 * Defines a video search and a transcript lookup, meant to be used in that order: the search
 * yields video IDs, and the transcript tool takes one.
 */
import { fiberSpec } from '../fiber-tool-spec';
import { requiredText, text } from './fields';

/**
 * These rows call fiberSpec directly, so nothing is added to their descriptions and the search has
 * to explain its nextPageToken itself. Only the transcript answer is slimmed. The limit of 200 on
 * videoId leaves room for a full address, not just the 11-character ID.
 */
export const YOUTUBE_SPECS = [
  fiberSpec({
    name: 'youtube_search',
    vendorPath: '/v1/youtube/search',
    description: `Search YouTube for videos and channels by keyword.
Returns titles, channel names, view counts, publication dates and video IDs. For content research, competitive analysis and finding talks. Pair it with youtube_transcript to get a video's content. Pass the previous answer's nextPageToken for the next page.`,
    schema: {
      query: requiredText('Search query'),
      nextPageToken: text('Page token from the previous response'),
    },
    outputHint:
      '{ output: { results: Array<{ videoId, title, channel, viewCount, publishedAt }>, nextPageToken?: string } }',
  }),
  fiberSpec({
    name: 'youtube_transcript',
    vendorPath: '/v1/youtube/transcript',
    description: `Get the full transcript of a YouTube video as text, with the available languages.
For summarising talks, podcasts and presentations.`,
    schema: {
      videoId: requiredText('An 11-character video ID or a full video address').max(200),
      languageCode: text("BCP-47 language tag. Defaults to the video's own language."),
    },
    responseHandler: { kind: 'slim-youtube-transcript' },
    outputHint: 'slimmed: { output: { transcript: string, availableLanguages: string[] } }',
  }),
];
