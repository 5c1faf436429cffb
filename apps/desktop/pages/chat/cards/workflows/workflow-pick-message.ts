import type { WorkflowCard } from '@ostral/core/tools/workflow-cards';
import type { ContentBadge } from '@ostral/core/transcript/content-badge';

/** "select" uses a workflow as it is. The other two create a proposed one, and run it once or on a schedule. */
export type WorkflowPickAction = 'select' | 'create_workflow' | 'create_automation';

const CREATE_WORKFLOW_SLUG = 'create-workflow';

const CREATION_REQUESTS = {
  create_workflow: ['Create this workflow from the connected-app proposal, then run it once now.'],
  create_automation: [
    'Create this workflow, then set it up as a recurring automation.',
    'If the suggested schedule is usable, create the automation with that schedule. If it is missing or ambiguous, ask one short scheduling question before creating the automation.',
  ],
};

/** A value's further lines are indented, so that none can pass for a field or for the end of the block. */
function formatField(name: string, value: string | boolean = ''): string {
  return `${name}: ${String(value).replaceAll(/\r\n?|\n/g, '\n  ')}`.trimEnd();
}

/** The "create-workflow" skill reads this form. */
function buildWorkflowProposalBlock(
  { title, description, requiredApps, proposal }: WorkflowCard,
  { recurring, runOnce }: { recurring: boolean; runOnce: boolean },
): string {
  const schedule = proposal?.suggestedSchedule;
  return [
    '<workflow_proposal>',
    formatField('title', title),
    formatField('description', description),
    formatField('required_apps', requiredApps?.join(', ')),
    formatField('evidence', proposal?.evidence),
    formatField('suggested_slug', proposal?.suggestedSlug),
    formatField('create_workflow_prompt', proposal?.createWorkflowPrompt),
    formatField('run_once_requested', runOnce),
    formatField('automation_requested', recurring),
    formatField('automation_prompt', proposal?.automationPrompt),
    formatField('automation_schedule_label', schedule?.label),
    formatField('automation_cron', schedule?.cron),
    formatField('automation_timezone', schedule?.timezone),
    '</workflow_proposal>',
  ].join('\n');
}

export function buildWorkflowPickMessage(card: WorkflowCard, action: WorkflowPickAction = 'select'): string {
  if (card.proposal && action !== 'select') {
    const recurring = action === 'create_automation';
    const block = buildWorkflowProposalBlock(card, { recurring, runOnce: !recurring });
    return [`/${CREATE_WORKFLOW_SLUG}`, ...CREATION_REQUESTS[action], '', block].join('\n');
  }
  return card.slug ? `/${card.slug}` : `Let's try ${card.title ?? ''}\n\n${card.description ?? ''}`.trim();
}

export function pickedSkillSlugs({ slug }: WorkflowCard, action: WorkflowPickAction): string[] | undefined {
  if (action !== 'select') return [CREATE_WORKFLOW_SLUG];
  return slug ? [slug] : undefined;
}

/** The proposal that ends a message is written for the agent, so the user sees a chip in its place. */
export function workflowProposalBadges(message: string): ContentBadge[] {
  const block = /\n+<workflow_proposal>\ntitle:(.*)\n[\s\S]*\n<\/workflow_proposal>$/.exec(message);
  if (!block) return [];
  const label = block[1]?.trim() || 'Workflow proposal';
  return [{ type: 'context', label, rawText: block[0], start: block.index, end: message.length }];
}
