/*
 * Opens a chat about an app that has just been connected and sends its first message, which tells
 * the agent to use the learning skill. The whole display slug becomes the source of the session
 * and guards against a second start meanwhile, while its base slug picks the label for the title
 * and the prompt. Failures end in the log, so a caller can start this without waiting for it.
 */
import type { Workspace } from '@ostral/core/config/stored-config';
import { toErrorMessage } from '@ostral/core/errors/error-message';
import { readDisplaySlug } from '@ostral/core/integrations/display-slug';
import { displayNameForSlug } from '@ostral/core/integrations/integration-names';
import { escapeTagText } from '@ostral/core/text/escape-markup';
import { ipcLog } from '@ostral/shared/logging/logger';
import { loadSkillBySlug } from '@ostral/shared/skills/skill-storage';
import type { SessionManager } from '../sessions/session-manager';

const CONNECTED_APP_LEARNING_SKILL_SLUG = 'learn-from-connected-app';
const CONNECTED_APP_SETUP_TITLE_MAX_CHARS = 26;
/**
 * These short names serve the title alone; the prompt takes its label from `getSourceLabel`.
 */
const CONNECTED_APP_SETUP_TITLE_OVERRIDES = new Map([
  ['apple-notes', 'Notes'],
  ['google-calendar', 'Calendar'],
  ['google-drive', 'Drive'],
  ['google-docs', 'Docs'],
  ['google-sheets', 'Sheets'],
  ['google-slides', 'Slides'],
  ['twitter', 'X'],
]);
const CHANNEL_LABEL_OVERRIDES = new Map([
  ['outlook', 'Outlook'],
  ['teams', 'Teams'],
  ['youtube', 'YouTube'],
]);
const LEARNING_INSTRUCTIONS =
  "Learn durable context about me from this connected app: what I do, what I care about, who I work with, and how Ostral can help me. Only inspect this newly connected source; do not investigate my other connected apps. Save normal user-level memories using Ostral's existing memory types; treat the app as evidence/provenance, not as the memory category or container. Do not create a per-app memory marker. After memory work, present up to 3 highly specific workflow proposals grounded in concrete patterns from this app; do not suggest generic workflows.";

const getSourceLabel = (slug: string) => CHANNEL_LABEL_OVERRIDES.get(slug) ?? displayNameForSlug(slug);

export function getConnectedAppSetupTitle(displaySlug: string): string {
  const { slug } = readDisplaySlug(displaySlug);
  const label = CONNECTED_APP_SETUP_TITLE_OVERRIDES.get(slug) ?? getSourceLabel(slug);
  // A prefix is cut just when something follows it, so a label that is merely "Google" stays
  // whole.
  const compact = label.replace(/^Google\s+/i, '').replace(/^Microsoft\s+/i, '');
  // The words around the label take 13 characters, so a label of up to 13 fits. "Microsoft
  // OneNote" would make 30, so "Ostral OneNote Setup" with 20 is taken. If the compact form is too
  // long as well, "Ostral" is dropped and the length is no longer checked.
  return (
    [`Ostral ${label} Setup`, `Ostral ${compact} Setup`].find(
      (title) => title.length <= CONNECTED_APP_SETUP_TITLE_MAX_CHARS,
    ) ?? `${compact} Setup`
  );
}

function promptTag(name: string, value: string): string {
  return `<${name}>${escapeTagText(value)}</${name}>`;
}

function buildPrompt(displaySlug: string): string {
  const { slug } = readDisplaySlug(displaySlug);
  return [
    `Use the ${CONNECTED_APP_LEARNING_SKILL_SLUG} skill.`,
    `I just connected this app: ${promptTag('sourceName', getSourceLabel(slug))}.`,
    `Source slug: ${promptTag('sourceSlug', displaySlug)}.`,
    `Base source slug: ${promptTag('baseSourceSlug', slug)}.`,
    LEARNING_INSTRUCTIONS,
  ].join(' ');
}

/** Starts the chat in which the agent gets to know the user through an app they have just connected. */
export class ConnectedAppLearning {
  /**
   * Holds a display slug while its kickoff runs. This prevents two chats at once, not another one
   * after the first kickoff has ended.
   */
  private readonly starting = new Set<string>();

  constructor(private readonly sessions: Pick<SessionManager, 'createSession' | 'sendMessage'>) {}

  /** Never rejects. */
  async kickoffConnectedAppLearning(workspace: Workspace, displaySlug: string): Promise<void> {
    if (this.starting.has(displaySlug)) return;
    this.starting.add(displaySlug);
    try {
      // Checked before the session is created, so that a missing skill leaves no empty chat
      // behind.
      if (!loadSkillBySlug(workspace.rootPath, CONNECTED_APP_LEARNING_SKILL_SLUG)) {
        ipcLog.warn('[connected-app-learning] Workflow skill not found, skipping');
        return;
      }
      const session = await this.sessions.createSession(workspace.id, {
        name: getConnectedAppSetupTitle(displaySlug),
        sourceOverrides: [displaySlug],
      });
      await this.sessions.sendMessage(session.id, buildPrompt(displaySlug), undefined, undefined, {
        skillSlugs: [CONNECTED_APP_LEARNING_SKILL_SLUG],
        internalCaller: true,
      });
    } catch (error) {
      ipcLog.warn(`[connected-app-learning] Failed for ${displaySlug}: ${toErrorMessage(error)}`);
    } finally {
      // Runs after the early return for a missing skill too; otherwise that slug would stay
      // blocked until `clear`.
      this.starting.delete(displaySlug);
    }
  }

  /**
   * Drops the guards alone. A kickoff that is under way is not interrupted.
   */
  clear(): void {
    this.starting.clear();
  }
}
