import { z } from 'zod';
import { AutomationSchema } from './automation-schema';

const { model, effort, workingDirectory, labelId } = AutomationSchema.shape;

const CreateAutomationInputSchema = AutomationSchema.omit({
  id: true,
  createdAt: true,
  updatedAt: true,
}).extend({
  enabled: z.boolean().optional(),
  icon: z.string().trim().optional(),
  model: model.nullable(),
  effort: effort.nullable(),
  workingDirectory: workingDirectory.nullable(),
  labelId: labelId.nullable(),
});

const UpdateAutomationInputSchema = CreateAutomationInputSchema.partial().refine(
  (input) => Object.values(input).some((value) => value !== undefined),
  'No fields to update. Pass at least one automation field.',
);

/** Null means "none", where an absent field takes its default. */
export type CreateAutomationInput = z.output<typeof CreateAutomationInputSchema>;

/** Null clears a field, and an absent field keeps its value. */
export type UpdateAutomationInput = z.output<typeof UpdateAutomationInputSchema>;

/** The message is shown to the user and the agent as it stands, so it names each failing field in words. */
export function parseOrExplain<Schema extends z.ZodType>(schema: Schema, input: unknown): z.output<Schema> {
  const result = schema.safeParse(input);
  if (result.success) return result.data;
  const problems = result.error.issues.map(({ path, message }) =>
    path.length > 0 ? `${path.join('.')}: ${message}` : message,
  );
  throw new Error(problems.join('; '), { cause: result.error });
}

export function parseCreateAutomationInput(input: unknown): CreateAutomationInput {
  return parseOrExplain(CreateAutomationInputSchema, input);
}

export function parseUpdateAutomationInput(input: unknown): UpdateAutomationInput {
  return parseOrExplain(UpdateAutomationInputSchema, input);
}
