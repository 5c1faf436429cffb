/*
 * Pulls short labelled lines for display out of a failure. An API error body is looked for on the
 * failure object first and then as JSON inside the text; the other readers use patterns on the
 * text alone. The API readers return undefined when they find nothing, so a caller can chain them
 * with ??, while the token reader returns an empty list.
 */
import { isRecord } from '@ostral/core/json/is-record';
import { truncate } from '@ostral/core/text/truncate';

function describeApiErrorBody(body: unknown): string[] | undefined {
  if (!isRecord(body)) return undefined;
  // The nested error object goes first; the body itself serves answers that put message and type
  // at the top.
  for (const source of [body.error, body].filter(isRecord)) {
    const fields = { Error: source.message, Type: source.type, 'Request ID': body.request_id };
    const lines = Object.entries(fields).flatMap(([label, value]) =>
      typeof value === 'string' && value ? `${label}: ${value}` : [],
    );
    if (lines.length > 0) return lines;
  }
  return undefined;
}

function parseEmbeddedJson(text: string): unknown {
  try {
    // Spans the first opening brace to the last closing one, so words around the JSON do no harm.
    // Text without braces gives an empty slice, which fails to parse and ends as undefined.
    return JSON.parse(text.slice(text.indexOf('{'), text.lastIndexOf('}') + 1));
  } catch {
    return undefined;
  }
}

/** The message, type and request id of the API's error body, from the failure object or else from its text. */
export function buildApiDiagnosticDetails(failure: unknown, fullText: string): string[] | undefined {
  const body =
    typeof failure === 'object' && failure !== null && 'error' in failure ? failure.error : undefined;
  return describeApiErrorBody(body) ?? describeApiErrorBody(parseEmbeddedJson(fullText));
}

export function buildRawApiDiagnosticDetails(fullText: string): string[] | undefined {
  // The dot stops at a line break, so only the rest of that first line is kept.
  const line = /(?<=^|\s)API Error:.*/.exec(fullText)?.[0];
  return line ? [truncate(line.trim(), 400, '...')] : undefined;
}

export function buildContextWindowDiagnosticDetails(fullText: string): string[] {
  const match =
    /prompt is too long:\s*(\d[\d,]*)\s*tokens?\s*>\s*(\d[\d,]*)\s*maximum/i.exec(fullText) ??
    /(\d[\d,]*)\s*tokens?\s*>\s*(\d[\d,]*)\s*(?:max|limit)/i.exec(fullText);
  if (!match) return [];
  const [prompt, limit] = match
    .slice(1)
    .map((digits) => Number(digits.replaceAll(',', '')).toLocaleString('en-US'));
  return [`Prompt tokens: ${prompt}`, `Context limit: ${limit}`];
}
