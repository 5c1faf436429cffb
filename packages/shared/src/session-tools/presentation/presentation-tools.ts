/*
 * Builds the tools with which the agent puts cards into the chat: workflow choices, finished work
 * and the hand-off to a person. Workflow cards are parsed, checked against the skills that exist
 * and then passed to a callback of the session. A work result is checked as a link or a file, and
 * the returned text tells the agent how to treat the file from then on. Callbacks are looked up by
 * session ID at each call, so a tool can be created before they are registered. Refusals are
 * returned as error results for the agent to act on.
 */
import { realpathSync, statSync } from 'node:fs';
import { isAbsolute, join, resolve } from 'node:path';
import { tool } from '@ostral/claude-agent-sdk/tools';
import { tryParseJson } from '@ostral/core/json/try-parse-json';
import {
  PRESENT_WORKFLOW_CARDS_TOOL_NAME,
  parsePresentWorkflowCardsInput,
  type WorkflowCard,
} from '@ostral/core/tools/workflow-cards';
import {
  PRESENT_WORK_RESULT_TOOL_NAME,
  parseWorkResultToolCall,
} from '@ostral/core/work-results/work-result';
import { z } from 'zod';
import { pathStartsWith } from '../../paths/compare-paths';
import { findByReading } from '../../paths/find-by-reading';
import { fromGitBash } from '../../paths/portable-path';
import { isSensitivePath } from '../../paths/sensitive-paths';
import { getSessionPath } from '../../sessions/session-paths';
import { loadLibrarySkills } from '../../skills/load-library-skills';
import { getSessionScopedToolCallbacks } from '../session-scoped-tool-callbacks';
import type { SessionToolFamily, SessionToolScope } from '../tool-family';
import { errorResult, textResult } from '../tool-result';
import { needsCopy } from './needs-copy';
import { createTalkToRealHumanTool } from './talk-to-real-human-tool';

/**
 * The descriptions are what the model reads when it fills in a proposal. The evidence and both
 * prompts are required, while slug and schedule may be left out.
 */
const proposalSchema = z.object({
  evidence: z.string().describe('The observed user signal that makes the workflow relevant'),
  createWorkflowPrompt: z.string().describe('A detailed prompt for creating the workflow skill'),
  automationPrompt: z
    .string()
    .describe('The prompt that a recurring automation runs once the workflow exists'),
  suggestedSlug: z.string().optional().describe('Lower case with hyphens'),
  suggestedSchedule: z
    .object({
      label: z.string().describe('The cadence in words'),
      cron: z.string().optional().describe('A five-field cron expression'),
      timezone: z.string().optional().describe('An IANA time zone'),
    })
    .optional(),
});

/**
 * Every field is optional because a card takes one of two forms, a slug alone or a full proposal.
 * A half-filled card therefore passes this schema and is sorted out later by
 * parsePresentWorkflowCardsInput.
 */
const cardSchema = z.object({
  slug: z
    .string()
    .optional()
    .describe('The exact slug of an existing skill. With it, no other field is needed.'),
  title: z.string().optional().describe("The workflow's name (proposal cards only)"),
  description: z.string().optional().describe('One or two sentences (proposal cards only)'),
  icon: z.string().optional().describe('A single emoji (proposal cards only)'),
  requiredApps: z.array(z.string()).optional().describe('Source slugs (proposal cards only)'),
  proposal: proposalSchema.optional(),
});

/** Models sometimes pass a list as its JSON text. */
function parseIfJsonText(value: unknown): unknown {
  // The text '[{"slug":"brief"}]' becomes a list of one card. Text that does not parse is passed
  // on unchanged, so the schema reports it as the wrong type.
  return typeof value === 'string' ? (tryParseJson(value) ?? value) : value;
}

/** What the chat would leave out, for want of such a workflow. */
function findUnknownSlugs(
  { workspaceRootPath, sessionId }: SessionToolScope,
  cards: WorkflowCard[],
): string[] {
  const workingDirectory = getSessionScopedToolCallbacks(sessionId)?.getWorkingDirectory?.();
  // A skill may be named by its slug or its sdkCommand. Both are lowered here and the card's slug
  // below, so "Brief" finds "brief".
  const names = loadLibrarySkills(workspaceRootPath, workingDirectory)
    .flatMap(({ slug, sdkCommand }) => [slug, sdkCommand])
    .map((name) => name.toLowerCase());
  // A card without a slug is a proposal for a workflow that does not exist yet, so it is not
  // looked up. Unknown slugs keep the agent's spelling for the error message.
  return cards.flatMap(({ slug }) => (slug && !names.includes(slug.toLowerCase()) ? slug : []));
}

function createPresentWorkflowCardsTool(scope: SessionToolScope) {
  return tool(
    PRESENT_WORKFLOW_CARDS_TOOL_NAME,
    `Present at most three workflow picker cards inline in the chat. The user picks one by clicking: do not ask them to type, and do not list the workflows as text.

- For the onboarding skill picker, pass only each card's slug; the rest is filled in from the skill.
- For a proposal based on connected apps, where no skill exists yet, omit the slug and give title, description, an emoji icon, requiredApps and the proposal.
- A recommendation learned from connected apps carries concrete evidence, a createWorkflowPrompt and an automationPrompt, so that the user can create the workflow now or make it recurring.`,
    {
      cards: z
        .preprocess(parseIfJsonText, z.array(cardSchema).min(1).max(3))
        .describe('Workflow cards to present'),
    },
    async (input) => {
      // Where no callback is registered nothing could draw the cards, so the agent is told so
      // instead of waiting for a choice.
      const present = getSessionScopedToolCallbacks(scope.sessionId)?.onWorkflowCardsPresented;
      if (!present) return errorResult('Workflow card presentation is unavailable in this environment.');
      // Incomplete cards are left out here, so the count reported below can be lower than the
      // number passed in.
      const cards = parsePresentWorkflowCardsInput(input, 'wf');
      if (!cards) return errorResult('Workflow card input was invalid.');
      const unknown = findUnknownSlugs(scope, cards);
      // One unknown slug holds back the whole set. The check has to come before present, or the
      // agent would hear of an error with cards already on the screen.
      if (unknown.length > 0)
        return errorResult(`No card was shown, because there is no workflow "${unknown.join('", "')}".`);
      present(cards);
      return textResult(`Presented ${cards.length} workflow cards to the user. Wait for them to choose one.`);
    },
  );
}

/** The chat draws the card from the recorded call, so the tool only checks its input. */
function createPresentWorkResultTool(scope: SessionToolScope) {
  const { workspaceRootPath, sessionId } = scope;
  return tool(
    PRESENT_WORK_RESULT_TOOL_NAME,
    `Show a finished deliverable as an inline card at the end of your turn, so that the user can open it in one click.

Pass filePath for a local file that you wrote (document, PDF, slides, spreadsheet, markdown, CSV) or url for a remote artifact that you created; never both. Give it a friendly title, and a summary only when that adds context. Skip intermediate scratch files. Call it once for each deliverable of the turn, also for what an agent that you started has made.`,
    {
      filePath: z
        .string()
        .optional()
        .describe(
          'Absolute path to a local file the user should open. Provide either filePath OR url, not both.',
        ),
      url: z
        .string()
        .optional()
        .describe(
          'HTTPS address of a remote artifact (a document, page, issue or design file). Provide either filePath OR url, not both.',
        ),
      title: z
        .string()
        .optional()
        .describe('A friendly display name for the card, rather than the file name.'),
      summary: z.string().optional().describe('Optional one-line subtitle shown under the title.'),
    },
    async (input) => {
      // The schema accepts both fields or neither. That exactly one is given is checked here.
      const result = parseWorkResultToolCall(PRESENT_WORK_RESULT_TOOL_NAME, input);
      if (!result)
        return errorResult(
          'present_work_result requires exactly one of `filePath` or `url`. URLs must start with https://.',
        );
      // A link has no local file behind it, so the checks below do not apply.
      if (result.variant === 'link')
        return textResult(`Presented work result card to the user (link: ${result.url}).`);
      // The chat takes a relative path for one in the session's folder.
      const sessionPath = getSessionPath(workspaceRootPath, sessionId);
      const copies = join(sessionPath, 'downloads');
      const { filePath } = result;
      // A Git Bash path is converted before it is resolved. An absolute path replaces the session
      // folder in resolve, and a relative one is joined to it. The file found may be spelled
      // differently on disk, for instance with decomposed accents, so the checks below use this
      // path and not the input.
      const path = await findByReading(resolve(sessionPath, fromGitBash(filePath)));
      // With throwIfNoEntry off, a missing path gives undefined and ends in the same refusal as a
      // folder. It also makes sure that realpathSync below has an existing file to resolve.
      if (!statSync(path, { throwIfNoEntry: false })?.isFile())
        return errorResult(`No card was shown, because "${filePath}" is not the absolute path of a file.`);
      // The real path is judged, so a link with a harmless name is treated like the file it points
      // to. Files already in the downloads folder are exempt.
      if (isAbsolute(filePath) && !pathStartsWith(path, copies) && isSensitivePath(realpathSync(path)))
        return errorResult(
          'No card was shown, because a file of this name often holds secrets. If this one holds none, present a copy with another name.',
        );
      const workingDirectory = getSessionScopedToolCallbacks(sessionId)?.getWorkingDirectory?.();
      // The agent must know which file the user will edit. For an absolute path into the session's
      // attachments that is the copy in downloads; for a lasting file in the workspace it is the
      // file itself, and writing it anew would discard the user's changes.
      const advice =
        isAbsolute(filePath) && needsCopy(path, scope, workingDirectory)
          ? `The file will not last where it is, so the card opens a copy of it in ${copies}. Go on with the newest copy there, which the user may have edited.`
          : 'The user opens and edits this very file, even while you work: read it again before you change it, and do not build it anew.';
      return textResult(`Presented work result card to the user (file: ${filePath}). ${advice}`);
    },
  );
}

export const presentationTools: SessionToolFamily = {
  createTools: (scope) => [createPresentWorkflowCardsTool(scope), createPresentWorkResultTool(scope)],
};

/**
 * A gate applies to a whole family, so the hand-off has one of its own and the card tools above
 * stay ungated.
 */
export const humanSupportTool: SessionToolFamily = {
  gate: 'humanSupport',
  createTools: ({ sessionId }) => [createTalkToRealHumanTool(sessionId)],
};
