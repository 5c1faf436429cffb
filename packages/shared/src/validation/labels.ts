/*
 * Checks the label file of a workspace, either as text or from disk. Both routes end in the same
 * schema and duplicate check, so text that has yet to be written is judged like a saved file.
 * Problems come back as findings in a validation result.
 */
import { existsSync } from 'node:fs';
import { join } from 'node:path';
import {
  type ConfigValidationResult,
  errorIssue,
  toValidationResult,
  warningIssue,
} from '@ostral/core/config/validation-result';
import { LABEL_CONFIG_FILE, LABEL_CONFIG_VERSION } from '@ostral/core/labels/label-config';
import { STRICT_SLUG_PATTERN } from '@ostral/core/skills/skill-slug';
import { z } from 'zod';
import { validateFileText, validateJsonText } from '../config/json-validation';

const labelFile = z.object({
  // The labels of an older file are discarded when it is next read.
  version: z.int().min(LABEL_CONFIG_VERSION, `Version must be ${LABEL_CONFIG_VERSION}`),
  labels: z.array(
    z.object({
      id: z
        .string()
        .regex(STRICT_SLUG_PATTERN, 'Label ID must be a simple slug (lowercase alphanumeric + hyphens)'),
      name: z.string().min(1, 'Label name is required'),
      icon: z.string().min(1, 'Label icon is required'),
    }),
  ),
});

/**
 * `findIndex` gives the first label with the same id, so only later holders are reported. With ids
 * work, work, position 0 compares 0 < 0 and passes, while position 1 compares 0 < 1 and yields an
 * error at `labels[1].id`.
 */
export function validateLabelsContent(text: string): ConfigValidationResult {
  return validateJsonText(text, LABEL_CONFIG_FILE, labelFile, ({ labels }) =>
    labels.flatMap(({ id }, position) =>
      labels.findIndex((label) => label.id === id) < position
        ? errorIssue(
            LABEL_CONFIG_FILE,
            `labels[${position}].id`,
            `Duplicate label ID '${id}'`,
            'Each label must have a unique ID',
          )
        : [],
    ),
  );
}

export function validateLabels(workspaceRoot: string): ConfigValidationResult {
  const path = join(workspaceRoot, LABEL_CONFIG_FILE);
  // A missing file is a warning, not an error.
  if (existsSync(path)) return validateFileText(path, LABEL_CONFIG_FILE, validateLabelsContent);
  return toValidationResult([
    warningIssue(LABEL_CONFIG_FILE, '', 'Labels config does not exist (no labels configured)'),
  ]);
}
