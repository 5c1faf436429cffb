import { readFileSync } from 'node:fs';
import {
  type ConfigValidationIssue,
  type ConfigValidationResult,
  errorIssue,
  toValidationResult,
} from '@ostral/core/config/validation-result';
import { toErrorMessage } from '@ostral/core/errors/error-message';
import { safeJsonParse } from '@ostral/core/json/safe-json-parse';
import type { z } from 'zod';

export function schemaIssues(file: string, error: z.ZodError): ConfigValidationIssue[] {
  return error.issues.map(({ path, message }) => errorIssue(file, path.join('.') || 'root', message));
}

function wholeFileFailure(file: string, heading: string, error: unknown): ConfigValidationResult {
  return toValidationResult([
    errorIssue(file, '', `${heading}: ${toErrorMessage(error) || 'Unknown error'}`),
  ]);
}

/** Parses the text and checks it against the schema; the rules across fields run only on a value that passed. */
export function validateJsonText<Value>(
  text: string,
  file: string,
  schema: z.ZodType<Value>,
  checkRules?: (value: Value) => ConfigValidationIssue[],
): ConfigValidationResult {
  let content: unknown;
  try {
    content = safeJsonParse(text);
  } catch (error) {
    return wholeFileFailure(file, 'Invalid JSON', error);
  }
  const parsed = schema.safeParse(content);
  return toValidationResult(parsed.success ? checkRules?.(parsed.data) : schemaIssues(file, parsed.error));
}

/** Validates the text of a file; a failure to read it becomes the one error, under the given heading. */
export function validateFileText(
  filePath: string,
  file: string,
  validate: (text: string) => ConfigValidationResult,
  readFailure: 'Cannot read file' | 'Invalid JSON' = 'Cannot read file',
): ConfigValidationResult {
  let text: string;
  try {
    text = readFileSync(filePath, 'utf8');
  } catch (error) {
    return wholeFileFailure(file, readFailure, error);
  }
  return validate(text);
}
