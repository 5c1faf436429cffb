import { z } from 'zod';

export const PLAN_WARNING_MAX_CHARS = 300;
export const MAX_PLAN_WARNINGS = 20;

const text = (maxLength: number) => z.string().min(1).max(maxLength);

export const ENV_NAME = /^[A-Za-z_]\w*$/;
const envName = z.string().regex(ENV_NAME);

const RequiredInputSchema = z.object({
  id: text(80),
  label: text(120),
  kind: z.enum(['secret', 'config']),
  envName,
  required: z.literal(true).default(true),
  description: z.string().max(300).optional(),
});

const commandFields = {
  command: text(500),
  args: z.array(z.string()).max(80).default([]),
  /** Relative to the checkout. */
  cwd: text(500).optional(),
};

const PlanStepSchema = z.object({ id: text(80), label: text(160), ...commandFields });

/** What the planner writes: how to install a repository's MCP server, and how to start it. */
export const PlanDraftSchema = z.object({
  displayName: text(120),
  serverKeyHint: text(80).optional(),
  requiredInputs: z.array(RequiredInputSchema).max(20).default([]),
  /** Variables that the server can do without, and takes from its entry once the user has added them there. */
  optionalEnvNames: z.array(envName).max(20).optional(),
  steps: z.array(PlanStepSchema).min(1).max(20),
  launch: z.object(commandFields),
  warnings: z.array(text(PLAN_WARNING_MAX_CHARS)).max(MAX_PLAN_WARNINGS).default([]),
});

export type RequiredInput = z.infer<typeof RequiredInputSchema>;
export type PlanDraft = z.infer<typeof PlanDraftSchema>;

export interface TrustedGithubRepo {
  owner: string;
  name: string;
  fullName: string;
  url: string;
  cloneUrl: string;
  defaultBranch: string;
  commitSha: string;
}

export interface TrustedGithubInstallPlan extends Omit<PlanDraft, 'serverKeyHint'> {
  installId: string;
  serverKey: string;
  repo: TrustedGithubRepo;
  createdAt: number;
}
