/*
 * Finds draft files that are still pending in a session folder and reports them in two ways: as
 * instructions for the agent, and as a notice for the transcript. Both rest on the same count,
 * which is taken from the disk at each call, so a draft that is moved away or changes its status
 * drops out. Only the notice is limited to one time, by a mark in the sidecar.
 */
import { readdirSync } from 'node:fs';
import { join } from 'node:path';
import { isRecord } from '@ostral/core/json/is-record';
import type { SessionEntry } from '@ostral/core/transcript/session-entry';
import { readJsonFileSync } from '../../files/read-json';
import type { OstralSidecar } from '../sidecar';
import { buildOstralTranscriptInsertions } from '../transcript/insertions';

// Before action cards, the agent saved outgoing messages as files in the session folder.
const DRAFTS_DIRNAME = 'drafts';
/**
 * Lies inside the drafts folder. The count does not descend into subfolders, so a file moved here
 * is no longer pending.
 */
const CONVERTED_DIRNAME = 'converted';

function isPendingDraft(path: string): boolean {
  try {
    const draft = readJsonFileSync(path);
    return isRecord(draft) && draft.status === 'draft';
  } catch {
    // A file that cannot be read or parsed counts as not pending, so one broken draft does not
    // spoil the count of the others.
    return false;
  }
}

function countPendingDraftFiles(draftsDir: string): number {
  try {
    return readdirSync(draftsDir, { withFileTypes: true }).filter(
      (entry) =>
        entry.isFile() && entry.name.endsWith('.json') && isPendingDraft(join(draftsDir, entry.name)),
    ).length;
  } catch {
    // A session without a drafts folder ends here, as readdirSync throws for it.
    return 0;
  }
}

/** Tells the agent how to turn the session's pending drafts into action cards; nothing when there are none. */
export function getLegacyDraftsContext(sessionDir: string): string | undefined {
  const draftsDir = join(sessionDir, DRAFTS_DIRNAME);
  const count = countPendingDraftFiles(draftsDir);
  if (count === 0) return undefined;
  return `<legacy_drafts_recovery>
This session has ${count} pending draft(s) saved at \`${draftsDir}/*.json\` from the
previous draft-card system, before Action Cards shipped. They are not
automatically rendered and not automatically sent.

Each file has shape:
  { id, sessionId, status: "draft", content: { kind, ... }, accountSlug? }
where \`kind\` is one of: gmail, outlook, slack, linkedin, whatsapp,
instagram, telegram, imessage, twitter.

If the user asks you to recreate or recover their drafts, for each pending
file: read it with the Read tool using its absolute path under
\`${draftsDir}/\`, then call \`create_action_card\` with the matching kind
(\`gmail_send\`, \`linkedin_send\`, etc.) and the content fields as params.
After a successful create_action_card call, move the source file under
\`${join(draftsDir, CONVERTED_DIRNAME)}/\` so it does not re-trigger this notice on the next
session reload.

Do not act on this proactively — only convert drafts when the user asks.
</legacy_drafts_recovery>`;
}

/** The one-time notice about hidden drafts, with the sidecar that records it. */
export function applyLegacyDraftsRecoveryToSidecar(input: {
  sidecar: OstralSidecar;
  entries: readonly SessionEntry[];
  sessionDir: string;
  sessionIdForEntry: string;
  noticeUuid: string;
  now: number;
}): { notice: SessionEntry; updatedSidecar: OstralSidecar; pendingCount: number } | undefined {
  // Any recorded time, even 0, means that the notice was given, whatever drafts are there now.
  if (input.sidecar.legacyDraftsNoticeShownAt !== undefined) return undefined;
  const pendingCount = countPendingDraftFiles(join(input.sessionDir, DRAFTS_DIRNAME));
  if (pendingCount === 0) return undefined;

  const notice: SessionEntry = {
    type: 'system',
    subtype: 'ostral_notice',
    message:
      pendingCount === 1
        ? '1 pending draft in this session was hidden. Please ask the agent to recreate it as an Action Card.'
        : `${pendingCount} pending drafts in this session were hidden. Please ask the agent to recreate them as Action Cards.`,
    level: 'warning',
    uuid: input.noticeUuid,
    session_id: input.sessionIdForEntry,
  };
  // The notice goes last, and the insertions are built anew from the whole list, so that the
  // sidecar holds it along with the earlier ones.
  const ostralTranscriptInsertions = buildOstralTranscriptInsertions([...input.entries, notice]);
  // Without insertions the notice could not be kept, so the mark is not set either and a later
  // call can try again.
  if (!ostralTranscriptInsertions) return undefined;
  // The sidecar passed in stays unchanged. The mark and the insertions travel in one copy, which
  // has to be saved for the notice to stay a one-time matter.
  const updatedSidecar = {
    ...input.sidecar,
    legacyDraftsNoticeShownAt: input.now,
    ostralTranscriptInsertions,
  };
  return { notice, updatedSidecar, pendingCount };
}
