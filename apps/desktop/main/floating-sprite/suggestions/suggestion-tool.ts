/*
 * Defines the tool through which the model returns its proposals, and the parser for what it
 * sends. The JSON schema states what is asked for; the zod schemas decide what is accepted, and
 * are more lenient.
 */
import type Anthropic from '@anthropic-ai/sdk';
import { z } from 'zod';

const MAX_SUGGESTIONS = 3;

const textOfAtMost = (maxLength: number) => ({ type: 'string', minLength: 1, maxLength });

export const PROPOSE_SUGGESTIONS_TOOL: Anthropic.Tool = {
  name: 'propose_suggestions',
  description: 'Return 2–3 grounded task suggestions for the user.',
  input_schema: {
    type: 'object',
    additionalProperties: false,
    required: ['suggestions'],
    properties: {
      suggestions: {
        type: 'array',
        minItems: 2,
        maxItems: MAX_SUGGESTIONS,
        items: {
          type: 'object',
          additionalProperties: false,
          required: ['title', 'detail', 'prompt', 'kind'],
          properties: {
            title: textOfAtMost(120),
            detail: textOfAtMost(280),
            prompt: textOfAtMost(1200),
            kind: { type: 'string', enum: ['task', 'integration'] },
            integrationSlug: textOfAtMost(80),
          },
        },
      },
    },
  },
};

/**
 * Sets no upper length: a title over the 120 characters asked for is still accepted.
 */
const text = z.string().min(1);
/**
 * An unknown kind becomes 'task' and an unusable slug is dropped, while a missing title, detail or
 * prompt rejects the suggestion.
 */
const proposedSuggestionSchema = z.object({
  title: text,
  detail: text,
  prompt: text,
  kind: z.enum(['task', 'integration']).catch('task'),
  integrationSlug: text.optional().catch(undefined),
});
export type ProposedSuggestion = z.output<typeof proposedSuggestionSchema>;

/**
 * The items stay unknown here, so that each is judged alone later. Input of another shape counts
 * as an empty list.
 */
const toolInputSchema = z.object({ suggestions: z.array(z.unknown()) }).catch({ suggestions: [] });

/** Looser than what the model was asked for: one bad suggestion does not spoil the others. */
export function parseSuggestionsToolInput(input: unknown): ProposedSuggestion[] {
  // Cuts after the filtering, so a rejected suggestion does not take up one of the three places.
  return toolInputSchema
    .parse(input)
    .suggestions.flatMap((suggestion) => proposedSuggestionSchema.safeParse(suggestion).data ?? [])
    .slice(0, MAX_SUGGESTIONS);
}
