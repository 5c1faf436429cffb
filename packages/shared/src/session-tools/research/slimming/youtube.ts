/*
 * Joins the segments of a transcript into one text and drops the rest, except the list of
 * available languages.
 */
import { isRecord } from '@ostral/core/json/is-record';
import { shapeOutput } from './shapers';

export function slimYoutubeTranscript(reply: unknown): unknown {
  return shapeOutput(reply, (output) => {
    const { segments, availableLanguages } = output;
    // Without a segment list there is nothing to join, so the payload stays whole.
    if (!Array.isArray(segments)) return output;
    // A segment without text becomes an empty string, which leaves an extra space after joining.
    const texts = segments.map((segment) =>
      isRecord(segment) && typeof segment.text === 'string' ? segment.text : '',
    );
    return { transcript: texts.join(' '), availableLanguages };
  });
}
