import { isRecord } from '../json/is-record';
import { tryParseJson } from '../json/try-parse-json';
import { matchesToolName } from './qualified-tool-name';

export const PRESENT_WORKFLOW_CARDS_TOOL_NAME = 'present_workflow_cards';

const MAX_CARDS = 3;

export interface WorkflowProposalSchedule {
  /** The cadence in words. */
  label: string;
  cron?: string;
  timezone?: string;
}

export interface WorkflowProposal {
  /** What the user did or said that makes the workflow relevant. */
  evidence: string;
  createWorkflowPrompt: string;
  automationPrompt: string;
  suggestedSlug?: string;
  suggestedSchedule?: WorkflowProposalSchedule;
}

/** Either names an existing workflow by `slug`, or proposes one with `title`, `description` and `icon`. */
export interface WorkflowCard {
  id: string;
  slug?: string;
  title?: string;
  description?: string;
  icon?: string;
  requiredApps?: string[];
  proposal?: WorkflowProposal;
}

function isText(value: unknown): value is string {
  return typeof value === 'string';
}

export function matchesWorkflowCardsToolName(toolName: string | undefined): boolean {
  return matchesToolName(toolName, PRESENT_WORKFLOW_CARDS_TOOL_NAME);
}

export function parseWorkflowProposalSchedule(input: unknown): WorkflowProposalSchedule | null {
  if (!isRecord(input)) return null;
  const { label, cron, timezone } = input;
  if (!isText(label)) return null;
  return { label, ...(isText(cron) && { cron }), ...(isText(timezone) && { timezone }) };
}

export function parseWorkflowProposal(input: unknown): WorkflowProposal | null {
  if (!isRecord(input)) return null;
  const { evidence, createWorkflowPrompt, automationPrompt, suggestedSlug } = input;
  if (!isText(evidence) || !isText(createWorkflowPrompt) || !isText(automationPrompt)) return null;
  const suggestedSchedule = parseWorkflowProposalSchedule(input.suggestedSchedule);
  return {
    evidence,
    createWorkflowPrompt,
    automationPrompt,
    ...(isText(suggestedSlug) && { suggestedSlug }),
    ...(suggestedSchedule && { suggestedSchedule }),
  };
}

function parseCard(input: unknown, id: string): WorkflowCard | null {
  if (!isRecord(input)) return null;
  const { slug, title, description, icon, requiredApps } = input;
  const hasSlug = isText(slug) && slug !== '';
  if (!hasSlug && ![title, description, icon].every(isText)) return null;
  const proposal = parseWorkflowProposal(input.proposal);
  return {
    id,
    ...(hasSlug && { slug }),
    ...(isText(title) && { title }),
    ...(isText(description) && { description }),
    ...(isText(icon) && { icon }),
    ...(Array.isArray(requiredApps) && { requiredApps: requiredApps.filter(isText) }),
    ...(proposal && { proposal }),
  };
}

/**
 * The first three usable cards. Ids follow the position in the input, so skipped cards leave gaps. Models sometimes pass
 * the list as its JSON text, and the transcript keeps what they passed.
 */
export function parsePresentWorkflowCardsInput(input: unknown, idPrefix: string): WorkflowCard[] | null {
  if (!isRecord(input)) return null;
  const list = typeof input.cards === 'string' ? tryParseJson(input.cards) : input.cards;
  if (!Array.isArray(list)) return null;
  const cards = list.flatMap((card, index) => parseCard(card, `${idPrefix}-${index}`) ?? []);
  return cards.length > 0 ? cards.slice(0, MAX_CARDS) : null;
}
