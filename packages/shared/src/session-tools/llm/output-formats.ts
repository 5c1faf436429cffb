/*
 * Describes, as JSON schemas, the shape that an answer must have for each named output format.
 * Three small builders assemble the table once, when the module loads; checking an answer against
 * it is left to others.
 */
import type { LlmInput, OutputSchema } from './llm-input';

const field = (type: string, description: string) => ({ type, description });
const texts = (description?: string) => ({
  type: 'array',
  items: { type: 'string' },
  ...(description && { description }),
});
/**
 * Without a second argument every property is required, so one added to such an entry is mandatory
 * at once. Where a shorter list is passed, the rest stay optional, such as word_count in summary.
 */
const format = (
  properties: OutputSchema['properties'],
  required = Object.keys(properties),
): OutputSchema => ({ type: 'object', properties, required });

/**
 * The Record type ties the keys to LlmInput: a format name added there does not compile until it
 * has a schema here.
 */
export const OUTPUT_FORMATS: Record<NonNullable<LlmInput['outputFormat']>, OutputSchema> = {
  summary: format(
    {
      summary: field('string', 'Concise summary'),
      key_points: texts('Main points'),
      word_count: field('number', 'Approximate word count of source'),
    },
    ['summary', 'key_points'],
  ),
  classification: format({
    category: field('string', 'Primary category'),
    confidence: field('number', 'Confidence 0-1'),
    reasoning: field('string', 'Why this classification'),
  }),
  extraction: format({
    items: { type: 'array', items: { type: 'object' }, description: 'Extracted items' },
    count: field('number', 'Number of items found'),
  }),
  analysis: format(
    {
      findings: texts('Key findings'),
      issues: texts('Problems found'),
      recommendations: texts('Suggested actions'),
    },
    ['findings'],
  ),
  comparison: format({
    similarities: texts(),
    differences: texts(),
    verdict: field('string', 'Overall comparison result'),
  }),
  validation: format({
    valid: field('boolean', 'Whether input is valid'),
    errors: texts('Validation errors'),
    warnings: texts('Warnings'),
  }),
};
