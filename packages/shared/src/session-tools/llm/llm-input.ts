/*
 * Defines what a call may ask for and settles which model answers it. The schema checks each field
 * by itself, and the types used by the rest of the tool are derived from it. Rules that tie fields
 * together are checked afterwards by assertCompatibleOptions, and resolveModel then turns the name
 * given into the id to send. Both throw LlmCallError, whose text is written for the agent to act
 * on.
 */
import { getMiniModel, resolveModelOn } from '@ostral/core/llm-connections/connection-models';
import type { LlmConnection } from '@ostral/core/llm-connections/llm-connection';
import {
  getDefaultSummarizationModel,
  getModelById,
  getModelOptionId,
  MODEL_REGISTRY,
  type ModelSelectionOption,
} from '@ostral/core/models/model-registry';
import { z } from 'zod';

const MAX_ATTACHMENTS = 20;

/**
 * A bare string asks for the whole file. The order of the two ends is not checked here but when
 * the file is loaded.
 */
const AttachmentSchema = z.union([
  z.string().describe('Simple file path'),
  z
    .object({
      path: z.string().describe('File path'),
      startLine: z.number().int().min(1).optional().describe('First line to include (1-indexed)'),
      endLine: z.number().int().min(1).optional().describe('Last line to include (1-indexed)'),
    })
    .describe('File path with optional line range for large files'),
]);

/**
 * The loose object lets the property definitions through as they were written, whereas keys beside
 * the three named here are dropped on parsing.
 */
const OutputSchemaParam = z
  .object({
    type: z.literal('object'),
    properties: z.looseObject({}),
    required: z.array(z.string()).optional(),
  })
  .describe('JSON Schema for structured output');

/**
 * The tool is registered with the shape of this object, which holds the fields alone. A refinement
 * added to the object as a whole would therefore not run there.
 */
export const llmInputSchema = z.object({
  prompt: z.string().min(1, 'Prompt cannot be empty').describe('Instructions for Claude'),
  attachments: z
    .array(AttachmentSchema)
    .max(MAX_ATTACHMENTS)
    .optional()
    .describe(
      `File or image paths, absolute or relative to the working directory (max ${MAX_ATTACHMENTS}). Use {path, startLine, endLine} for large text files.`,
    ),
  model: z
    .string()
    .optional()
    .describe(
      'Model ID or short name (e.g. "haiku", "sonnet"), or any model of the connection. Defaults to its small, fast one.',
    ),
  systemPrompt: z.string().optional().describe('Optional system prompt'),
  maxTokens: z
    .number()
    .int()
    .min(1)
    .max(64_000)
    .optional()
    .describe('Max output tokens (1-64000). Defaults to 4096'),
  temperature: z
    .number()
    .min(0)
    .max(1)
    .optional()
    .describe('Sampling temperature 0-1. Ignored if thinking=true (forced to 1)'),
  thinking: z
    .boolean()
    .optional()
    .describe('Enable extended thinking. Incompatible with outputFormat/outputSchema'),
  thinkingBudget: z
    .number()
    .int()
    .min(1024)
    .max(100_000)
    .optional()
    .describe('Token budget for thinking (1024-100000). Defaults to 10000'),
  outputFormat: z
    .enum(['summary', 'classification', 'extraction', 'analysis', 'comparison', 'validation'])
    .optional()
    .describe('Predefined output format. Incompatible with thinking'),
  outputSchema: OutputSchemaParam.optional().describe('Custom JSON Schema. Incompatible with thinking'),
});

export type LlmInput = z.output<typeof llmInputSchema>;
export type LlmAttachment = z.output<typeof AttachmentSchema>;
export type OutputSchema = z.output<typeof OutputSchemaParam>;

/** A call that cannot be made or did not succeed. Its message tells the agent what to change. */
export class LlmCallError extends Error {
  /**
   * Each argument becomes a line of its own, so an argument that ends in a newline leaves a blank
   * line after it.
   */
  constructor(...lines: string[]) {
    super(lines.join('\n'));
  }
}

/**
 * Needs no connection and no file, so it can run before anything else. The first broken rule is
 * the one reported: thinking together with both outputFormat and outputSchema gets the message
 * about thinking.
 */
export function assertCompatibleOptions({
  prompt,
  thinking,
  thinkingBudget,
  outputFormat,
  outputSchema,
}: LlmInput): void {
  // The schema demands one character, which a single space would satisfy.
  if (!prompt.trim()) throw new LlmCallError('Prompt is required and cannot be empty.');
  if (thinking && (outputFormat || outputSchema)) {
    throw new LlmCallError(
      'Cannot use thinking with structured output.\n\nOptions:',
      '1. Remove thinking=true to use outputFormat/outputSchema',
      '2. Remove outputFormat/outputSchema to use thinking',
      '\nThese features use incompatible API modes.',
    );
  }
  if (outputFormat && outputSchema) {
    throw new LlmCallError(
      'Cannot use both outputFormat and outputSchema.\n\nOptions:',
      '1. Use outputFormat for predefined schemas (summary, classification, etc.)',
      '2. Use outputSchema for custom JSON Schema',
    );
  }
  if (thinkingBudget && !thinking)
    throw new LlmCallError(
      'thinkingBudget requires thinking=true.\n\nAdd thinking=true to enable extended thinking, or remove thinkingBudget.',
    );
}

/** What the connection calls the model with this id, short name or display name; its small one when none is named. */
export function resolveModel(
  { model: name, thinking }: Pick<LlmInput, 'model' | 'thinking'>,
  connection: LlmConnection | null,
): string {
  // No name also covers an empty one. The default for summaries steps in when there is no
  // connection, or when it has no small model.
  if (!name) return (connection && getMiniModel(connection)) || getDefaultSummarizationModel();
  // An empty list counts as none, and the registry takes its place, both for the search and for
  // the names offered in the error.
  const listed = connection?.models?.length ? connection.models : MODEL_REGISTRY;
  // Entries can be bare ids or objects with up to three names. Case is ignored, so "BIG" finds
  // "big".
  const isNamed = (model: ModelSelectionOption) =>
    (typeof model === 'string' ? [model] : [model.id, model.shortName, model.name]).some(
      (text) => text?.toLowerCase() === name.toLowerCase(),
    );
  // The connection's own entries come first, so that its models win over registry ones with the
  // same name. The registry is still searched afterwards, because a common name such as "opus" may
  // be missing from the connection's list and yet have a counterpart there.
  const model = listed.find(isNamed) ?? getModelById(name) ?? MODEL_REGISTRY.find(isNamed);
  if (!model)
    throw new LlmCallError(
      `Unknown model: "${name}"\n\nAvailable models:`,
      ...listed.map((option) =>
        typeof option === 'string' || !option.shortName
          ? `  - ${getModelOptionId(option)}`
          : `  - ${option.id} (${option.shortName})`,
      ),
    );
  // The id can differ from the one found, since the connection may have another model for it. The
  // test for Haiku therefore looks at the id that will be sent, not at the name that was asked
  // for.
  const id = resolveModelOn(connection, getModelOptionId(model)) ?? name;
  if (thinking && getModelById(id)?.shortName === 'Haiku')
    throw new LlmCallError(
      'Extended thinking not supported on Haiku.\n\nUse a Sonnet or Opus model for thinking mode.',
    );
  return id;
}
