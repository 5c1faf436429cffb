/*
 * Decides from attachment counts and from words in the texts whether a turn may need visual
 * grounding, and reports the attachment figures for telemetry. The two signs are independent, and
 * either is enough for a reason.
 */
import type { Attributes } from '@opentelemetry/api';
import type { ClassificationInput } from './classification-input';

/**
 * Matches inside longer words too, so "information" counts through "form". The terms are in lower
 * case because the texts arrive that way.
 */
const VISION_GROUNDING_TERMS =
  /bbox|bounding box|checkbox|contract|diagram|docusign|extract|form|image|layout|ocr|pdf|read this|screenshot|signature|visual|w-9|where/;

/** Why the request looks as if it needs the agent to look at something, if it does. */
export function classifyVisionGroundingCandidate({
  texts,
  attachmentStats,
}: ClassificationInput): string | undefined {
  const kinds = [attachmentStats.imageCount && 'image', attachmentStats.pdfCount && 'pdf']
    .filter(Boolean)
    .join('+');
  const source = texts.find(({ text }) => VISION_GROUNDING_TERMS.test(text))?.source;
  // An `image/png` attachment with the prompt "Hello" gives
  // `visual_attachment:image+vision_terms:attachment`, as the MIME type itself contains "image".
  // No sign at all gives undefined, not an empty string.
  return (
    [kinds && `visual_attachment:${kinds}`, source && `vision_terms:${source}`].filter(Boolean).join('+') ||
    undefined
  );
}

export function buildVisionTelemetryAttributes({ attachmentStats: stats }: ClassificationInput): Attributes {
  return {
    'turn_policy.vision.attachment_count': stats.count,
    'turn_policy.vision.image_attachment_count': stats.imageCount,
    'turn_policy.vision.pdf_attachment_count': stats.pdfCount,
    'turn_policy.vision.max_attachment_bytes': stats.maxBytes,
    'turn_policy.vision.resized_attachment_count': stats.resizedCount,
    'turn_policy.vision.conversion_failed_count': stats.conversionFailedCount,
  };
}
