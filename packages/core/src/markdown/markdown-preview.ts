import { stripMarkdown } from './strip-markdown';

const PREVIEW_SOURCE_LENGTH = 400;

/**
 * The first words of a text for one line of a list, up to a code block or a comment: neither was written to be read there.
 * What is struck out no longer holds, and would look as if it did.
 */
export function markdownPreview(text: string | null | undefined): string {
  return stripMarkdown(
    (text ?? '')
      .slice(0, PREVIEW_SOURCE_LENGTH)
      .replace(/(?:^[ \t]*(?:```|~~~)|<!--).*/ms, '')
      .replace(/~~(?=\S).+?~~/gs, ''),
  );
}
