/*
 * Creates a session, navigates to it and delivers its first message, in that order, since the
 * later steps need the id that creation answers. A workflow run takes the same path, with a skill
 * mention as the whole message. When delivery fails, the text and attachments go to
 * `returnToDraft` before the error is thrown on.
 */
import type { RendererCreateSessionOptions } from '@ostral/contract/resources/sessions';
import type { LoadedSkill } from '@ostral/core/skills/skill';
import { navigateToSession } from '../../routes/navigation';
import { getWorkspaceId } from '../workspace/workspace-state';
import { returnToDraft } from './session-drafts';
import { createSession } from './session-lifecycle';
import { deliverMessage, type MessageExtras } from './session-messaging';

type StartChatOptions = Pick<RendererCreateSessionOptions, 'name' | 'effort'> & MessageExtras;

/** Creates a chat, shows it and sends its first message. Rejects when either step fails: the caller tells the user. */
export async function startChatWithMessage(
  workspaceId: string,
  message: string,
  { name, effort, ...extras }: StartChatOptions = {},
): Promise<void> {
  const { id } = await createSession(workspaceId, { name, effort });
  // The window may have changed workspace while creation was awaited. The message is then still
  // delivered, but the user is not moved.
  if (workspaceId === getWorkspaceId()) navigateToSession(id);
  try {
    await deliverMessage(id, message, extras);
  } catch (error) {
    returnToDraft(id, message, extras.attachments);
    throw error;
  }
}

/** Starts a chat that runs the workflow. */
export function runWorkflow(
  workspaceId: string,
  { slug, metadata }: LoadedSkill,
  options?: Pick<StartChatOptions, 'effort' | 'onboardingNextSteps'>,
): Promise<void> {
  const name = metadata.name || slug;
  // The badge covers the whole mention: slug `daily` gives `[skill:daily]`, from 0 to 13.
  const mention = `[skill:${slug}]`;
  return startChatWithMessage(workspaceId, mention, {
    ...options,
    name,
    skillSlugs: [slug],
    badges: [{ type: 'skill', label: name, rawText: mention, start: 0, end: mention.length }],
  });
}
