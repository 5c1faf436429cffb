/*
 * Replaces a tool result that exceeds the token limit with a short message, after saving the full
 * text to the session folder. The size check comes first, then the save, and only after a
 * successful save the optional model summary. The message carries the summary if there is one,
 * otherwise the start of the text. Failures in saving or summarizing are logged and lead to a
 * plainer message instead of an exception.
 */
import { toErrorMessage } from '@ostral/core/errors/error-message';
import { estimateTokens } from '@ostral/core/text/estimate-tokens';
import { truncate } from '@ostral/core/text/truncate';
import { debug } from '../logging/debug';
import { type SavedResponse, saveLargeResponse } from './save-large-response';
import {
  buildSummarizationPrompt,
  type LargeResponseContext,
  MAX_SUMMARIZATION_INPUT,
} from './summarization-prompt';

/** A result of more estimated tokens than this is kept out of the model's context. */
export const TOKEN_LIMIT = 15_000;

const PREVIEW_LENGTH = 2000;

interface LargeResponseOptions {
  text: string;
  sessionPath: string;
  context: LargeResponseContext;
  /**
   * Without it, or when it gives null or an empty string, the message falls back to a preview.
   */
  summarize?: (prompt: string) => Promise<string | null | undefined>;
}

export interface LargeResponseResult {
  /** What the model gets in place of the tool result. */
  message: string;
  /** Empty when the result could not be saved. */
  filePath: string;
  wasSummarized: boolean;
}

/**
 * The paths are optional because a failed save supplies none.
 */
interface MessageParts extends Partial<SavedResponse> {
  estimatedTokens: number;
  summary?: string;
  preview?: string;
}

function formatLargeResponseMessage({
  estimatedTokens,
  absolutePath,
  relativePath,
  summary,
  preview,
}: MessageParts): string {
  const heading = summary
    ? `[Large response (~${estimatedTokens} tokens) summarized]`
    : `[Response too large (~${estimatedTokens} tokens)]`;
  const fileReference =
    absolutePath &&
    [
      `Full data saved to: ${absolutePath}`,
      '- Use Read/Grep to access specific content',
      `- Use transform_data with inputFiles: ["${relativePath}"] for data analysis`,
    ].join('\n');
  // A summary wins over the preview, though the caller passes both. Parts that are undefined or
  // empty are filtered out, so they leave no stray blank lines.
  return [heading, fileReference, summary || (preview && `Preview:\n${preview}...`)]
    .filter(Boolean)
    .join('\n\n');
}

async function trySummarize({ text, context, summarize }: LargeResponseOptions): Promise<string | undefined> {
  if (!summarize || estimateTokens(text) > MAX_SUMMARIZATION_INPUT) return undefined;
  try {
    // The await must stay inside the try, or a rejected call would escape the catch. An empty
    // answer becomes undefined, which keeps wasSummarized in step with the heading.
    return (await summarize(buildSummarizationPrompt(text, context))) || undefined;
  } catch (error) {
    debug('large-response', `Summarization failed: ${toErrorMessage(error)}`);
    return undefined;
  }
}

/** Moves an oversized tool result to a file and gives a summary or preview instead. Null when it is small enough. */
export async function handleLargeResponse(
  options: LargeResponseOptions,
): Promise<LargeResponseResult | null> {
  const { text, sessionPath, context } = options;
  const estimatedTokens = estimateTokens(text);
  if (estimatedTokens <= TOKEN_LIMIT) return null;
  debug('large-response', `${context.toolName}: ${text.length} bytes, ~${estimatedTokens} tokens`);

  const saved = saveLargeResponse(sessionPath, context.toolName, context.path ?? '', text);
  const summary = saved ? await trySummarize(options) : undefined;
  // The suffix is empty because the formatter adds the dots itself.
  const preview = truncate(text, PREVIEW_LENGTH, '');
  return {
    message: formatLargeResponseMessage({ estimatedTokens, ...saved, summary, preview }),
    filePath: saved?.absolutePath ?? '',
    wasSummarized: summary !== undefined,
  };
}
