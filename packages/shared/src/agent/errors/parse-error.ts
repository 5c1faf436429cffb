/*
 * Turns any thrown value into a typed error by reading its text. parseError gathers the text, then
 * asks whether the engine failed to start, then whether the answer was declined, and only then
 * runs the general cascade; the first two need wording that a bare code cannot give. Matching uses
 * a lower-cased copy, while details are cut from the original text and keep their capitals. Causes
 * and captured output help to classify, but originalError holds the outer message alone.
 */
import { createTypedError, RETRY_ACTION } from '@ostral/core/agent/error-definitions';
import type { TypedError } from '@ostral/core/agent/typed-error';
import { truncate } from '@ostral/core/text/truncate';
import { classifyErrorText } from './error-cascade';
import {
  buildApiDiagnosticDetails,
  buildContextWindowDiagnosticDetails,
  buildRawApiDiagnosticDetails,
} from './error-details';
import { hasAny } from './error-text';

/** All the text a failure carries: its message, its causes and the output of a child process. */
function extractErrorMessages(failure: unknown, seen = new Set<unknown>()): string {
  if (!(failure instanceof Error)) return String(failure);
  seen.add(failure);
  // The set of visited failures ends a chain of causes that loops back on itself, which would
  // otherwise recurse without end.
  const cause = failure.cause && !seen.has(failure.cause) ? [extractErrorMessages(failure.cause, seen)] : [];
  // Failures of child processes can carry their output as extra properties that the Error type
  // does not declare. Missing fields and buffers are filtered out below.
  const captured = ['stdout', 'stderr', 'output'].map((field): unknown => Reflect.get(failure, field));
  return [failure.message, ...cause, ...captured.filter((text) => typeof text === 'string')].join(' ');
}

/** Recognises an engine that could not start because the build lacks a part of it. */
export function parseSubprocessBootstrapErrorText(text: string): TypedError | undefined {
  const lower = text.toLowerCase();
  const lacksArtifact = hasAny(
    lower,
    'claude code executable not found at',
    'claude code native binary not found at',
    'native claude-agent-sdk binary not found',
    'desktop runtime path missing for',
  );
  // A missing module is not enough by itself, since an ordinary script can fail in the same words.
  // One of these names has to appear as well.
  const lacksModule =
    lower.includes('cannot find module') && hasAny(lower, 'runtime-env', 'feature-flags', 'claude-agent-sdk');
  if (!lacksArtifact && !lacksModule) return undefined;
  return createTypedError('subprocess_bootstrap_failed', {
    details: [`Raw error: ${truncate(text.trim(), 400, '...')}`],
  });
}

/** The provider's safety checks have cut the answer off. What set them off is still in the chat. */
const DECLINED_ANSWER = {
  title: 'Answer Declined',
  message:
    "The AI service's safety checks stopped the answer. Try other words in a new chat, or choose another model and retry.",
  actions: [RETRY_ACTION],
};

function findModelName(text: string): string | undefined {
  // The first pattern takes the word after "model", as in model: acme/one; the second takes a
  // quoted name in front of "does not support". Names may hold slashes, colons, dots and hyphens.
  return (/model[:\s]+["']?([\w/:.-]+)/i.exec(text) ??
    /["']([\w/:.-]+)["']\s+does not support/i.exec(text))?.[1];
}

/** Classifies any failure by its text. It never throws. */
export function parseError(failure: unknown): TypedError {
  const fullText = extractErrorMessages(failure);
  const originalError = failure instanceof Error ? failure.message : String(failure);

  const bootstrapError = parseSubprocessBootstrapErrorText(fullText);
  if (bootstrapError) return { ...bootstrapError, originalError };

  const lower = fullText.toLowerCase();
  // Must come before the cascade, which would give a blocked answer the general wording of an
  // invalid request, or of an unknown error where the text has no status.
  if (hasAny(lower, 'legal/aup', 'content filtering policy')) {
    const details = buildRawApiDiagnosticDetails(fullText);
    return createTypedError('invalid_request', { ...DECLINED_ANSWER, details, originalError });
  }

  const code = classifyErrorText(lower);
  // Falsy for the other codes and where no name is found; the error then keeps its general message
  // and goes on to collect details.
  const model = code === 'model_no_tool_support' && findModelName(fullText);
  if (model) {
    const message = `Model "${model}" does not support tool/function calling, which is required for Ostral. Please choose a different model with tool support in Settings.`;
    return createTypedError(code, { message, originalError });
  }

  // Token counts come first as the plainest explanation. The raw "API Error:" line is used only
  // when no error body could be read, so the same reason is not shown twice.
  const details = [
    ...(code === 'context_window_exceeded' ? buildContextWindowDiagnosticDetails(fullText) : []),
    ...(buildApiDiagnosticDetails(failure, fullText) ?? buildRawApiDiagnosticDetails(fullText) ?? []),
  ];
  return createTypedError(code, { details, originalError });
}
