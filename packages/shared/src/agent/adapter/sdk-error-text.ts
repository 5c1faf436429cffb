/*
 * Builds one readable text from an error reply, with the engine's details first and the reply's
 * own text blocks after them.
 */
import type { AssistantMessage } from './engine-message';

const PREFIX = 'API Error:';

function stringifySdkErrorDetail(value: unknown): string | undefined {
  if (typeof value === 'string') return value;
  if (typeof value === 'number' || typeof value === 'boolean') return String(value);
  // Nested lists are flattened to lines, and entries that give no text are dropped.
  if (Array.isArray(value)) return value.map(stringifySdkErrorDetail).filter(Boolean).join('\n') || undefined;
  if (typeof value !== 'object' || value === null) return undefined;
  try {
    return JSON.stringify(value);
  } catch {
    return undefined;
  }
}

/**
 * Neither prefix nor status is written twice: with status 529, "Overloaded" becomes "API Error:
 * 529 Overloaded", while "529 Overloaded" gives the same text.
 */
function formatDetail(detail: string, status: number | undefined): string {
  if (detail.startsWith(PREFIX)) return detail;
  return typeof status === 'number' && !detail.startsWith(String(status))
    ? `${PREFIX} ${status} ${detail}`
    : `${PREFIX} ${detail}`;
}

/** All that an error reply of the model says, as one text. */
export function extractSdkErrorText(reply: AssistantMessage): string | undefined {
  const detail = stringifySdkErrorDetail(reply.errorDetails)?.trim();
  const texts = reply.message.content.map((block) => (block.type === 'text' ? block.text : ''));
  const parts = [detail && formatDetail(detail, reply.apiErrorStatus ?? reply.api_error_status), ...texts];
  return parts.filter(Boolean).join('\n') || undefined;
}
