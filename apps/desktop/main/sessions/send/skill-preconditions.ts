/*
 * Stops a send whose active skills need a machine permission or connected sources that are
 * lacking. The check returns its failure instead of throwing it, and `undefined` lets the send go
 * on. An attended message that fails is parked in the queue and remembered in
 * `session.heldBackSend`, which both the retry and the dismissal consume: the first releases it
 * with a bypass, the second moves it into the draft. An unattended message is not parked here.
 */
import { withDeadline } from '@ostral/core/async/with-deadline';
import { asTyped } from '@ostral/core/mentions/mention-tokens';
import { getMissingRequiredSources } from '@ostral/core/skills/required-sources';
import type { LoadedSkill, SkillCapability } from '@ostral/core/skills/skill';
import { SkillPreconditionFailedError } from '@ostral/core/skills/skill-precondition-error';
import {
  collectRequiredCapabilities,
  collectRequiredSources,
  resolveActiveSkillSlugs,
} from '@ostral/core/skills/skill-requirements';
import { getAllDraftFiles, type KeptFile, setDraftFiles } from '@ostral/shared/config/draft-files';
import { getSessionDraft, setSessionDraft } from '@ostral/shared/config/drafts';
import { perf } from '@ostral/shared/perf/perf';
import type { SessionContext } from '../session-context';
import type { SessionInstance } from '../session-instance';
import type { OutgoingMessage } from './outgoing-message';
import {
  dropPendingInput,
  holdInQueue,
  isQueued,
  processNextPendingInput,
  releasePendingInput,
  toDraftFiles,
} from './send-queue';

const CATALOG_WAIT_MS = 3000;

async function probeMissingCapabilities(
  { services }: SessionContext,
  required: SkillCapability[],
): Promise<SkillCapability[]> {
  // Full disk access is the one capability that is probed. Without the service that probes it,
  // nothing is reported as missing, so a skill is not held back for it.
  if (!required.includes('full_disk_access') || !services.fullDiskAccess) return [];
  // A probe that rejects counts as access not granted, so doubt blocks the send here, whereas a
  // failed catalog fetch lets it through.
  return (await services.fullDiskAccess.probe().catch(() => false)) ? [] : ['full_disk_access'];
}

/** A catalog that cannot be had blocks nothing. */
async function findMissingSources(
  { services, log }: SessionContext,
  workspaceId: string,
  required: string[],
): Promise<string[]> {
  const { managedCatalog, backendFetch } = services;
  // Skills that require no source cost no request and no wait.
  if (required.length === 0 || !managedCatalog) return [];
  try {
    const catalog = await withDeadline(
      managedCatalog.fetchIntegrationsCatalog(backendFetch, workspaceId),
      CATALOG_WAIT_MS,
    );
    // An empty catalog is still compared with the required slugs; only the lack of a catalog skips
    // the comparison.
    return catalog ? getMissingRequiredSources(required, catalog) : [];
  } catch (error) {
    log.warn('Could not check the sources that a skill requires:', error);
    return [];
  }
}

async function checkSkillPreconditions(
  context: SessionContext,
  session: SessionInstance,
  { message, options }: OutgoingMessage,
  skills: LoadedSkill[],
): Promise<SkillPreconditionFailedError | undefined> {
  const skillSlugs = resolveActiveSkillSlugs(message, skills, options.skillSlugs);
  const missingCapabilities = await probeMissingCapabilities(
    context,
    collectRequiredCapabilities(skillSlugs, skills),
  );
  // The bypass covers sources alone. With full disk access and one app both missing, a bypassed
  // send still fails, but with `missingSlugs` empty.
  const missingSlugs = options.bypassPreconditions
    ? []
    : await findMissingSources(context, session.workspace.id, collectRequiredSources(skillSlugs, skills));
  if (missingCapabilities.length + missingSlugs.length === 0) return undefined;
  return new SkillPreconditionFailedError({ skillSlugs, missingSlugs, missingCapabilities });
}

function notifyUnattendedPreconditionBlock(
  { services, log }: SessionContext,
  session: SessionInstance,
  { skillSlugs, missingCapabilities }: SkillPreconditionFailedError,
): void {
  // An unattended send that lacks only sources ends here, with neither a notification nor a log
  // line.
  if (missingCapabilities.length === 0) return;
  const label = session.name?.trim() || 'A scheduled automation';
  services.fullDiskAccess?.notifyMissing({
    title: `${label} needs Full Disk Access`,
    body: `"${label}" needs Full Disk Access — it didn't run. Grant access in System Settings.`,
  });
  log.warn('Unattended send blocked by a missing capability', {
    sessionId: session.id,
    skillSlugs,
    missingCapabilities,
  });
}

/** Answers what a skill of the message lacks, if anything. The user is then told, and may run it anyway. */
export async function enforceSkillPreconditions(
  context: SessionContext,
  session: SessionInstance,
  outgoing: OutgoingMessage,
  skills: LoadedSkill[],
): Promise<SkillPreconditionFailedError | undefined> {
  // Recorded only for a send that ends here. One that goes on is measured by its turn.
  const span = perf.span('session.sendMessage', { sessionId: session.id });
  const failure = await checkSkillPreconditions(context, session, outgoing, skills);
  if (!failure) return undefined;
  span.mark('chat.precondition_failed');
  span.end();
  if (outgoing.options.unattended) {
    notifyUnattendedPreconditionBlock(context, session, failure);
  } else {
    // Awaited before the update goes out, because the update carries the id of the queued input.
    session.heldBackSend = await holdInQueue(context, session, outgoing);
    const { skillSlugs, missingSlugs, missingCapabilities } = failure;
    context.events.sendUpdate(session, {
      kind: 'skill_precondition_failed',
      pendingInputId: session.heldBackSend.id,
      skillSlugs,
      missingSlugs,
      missingCapabilities,
    });
  }
  return failure;
}

/** "Run anyway" overlooks missing apps; a missing capability holds the message back again. */
export function retryPreconditionFailure(context: SessionContext, sessionId: string): void {
  const session = context.sessions.resolve(sessionId);
  const held = session?.heldBackSend;
  if (!held) return;
  // Cleared before the release, so that a second call finds nothing to release and this line
  // cannot erase a hold that the new attempt sets.
  session.heldBackSend = undefined;
  releasePendingInput(context, session, {
    ...held,
    options: { ...held.options, bypassPreconditions: true },
  });
}

/** The message goes back into the chat's draft with its files. Answers both, for the page that shows that draft. */
export async function dismissPreconditionFailure(
  context: SessionContext,
  sessionId: string,
): Promise<{ message: string; files: KeptFile[] } | undefined> {
  const session = context.sessions.resolve(sessionId);
  const held = session?.heldBackSend;
  if (!held) return undefined;
  // Cleared before the first await, so that a second dismissal or a retry arriving while the files
  // are prepared returns early.
  session.heldBackSend = undefined;
  processNextPendingInput(context, session);
  const { content: message } = held;
  // Should one fail, the message still waits, with all of them.
  const files = await Promise.all(toDraftFiles(context, session, held));
  // Another window may have sent or deleted it.
  if (!isQueued(session, held)) return undefined;
  // The held text goes in front of what the draft already has: "A" before a draft "B" gives "A", a
  // blank line, then "B". `filter` drops an empty part, so no stray separator is left.
  setSessionDraft(session.id, [asTyped(message), getSessionDraft(session.id)].filter(Boolean).join('\n\n'));
  setDraftFiles(session.id, [...files, ...(getAllDraftFiles()[session.id] ?? [])]);
  // Dropped only once the draft holds the text and files, so a throw before this leaves the
  // message queued. Nothing is awaited after the `isQueued` check, so no other task can take the
  // message in between.
  dropPendingInput(context, session, held);
  return { message, files };
}
