/*
 * Claims the tool calls that parseHandoffCall accepts and shows a support card where the call was
 * made. The slot takes the session id from the transcript context and gives the card a submit
 * callback bound to it. Submitting files the report first and opens the chosen link only once that
 * has succeeded, and the boolean it resolves to tells the card how it went.
 */
import { IpcCallError } from '../../../bridge-client/errors';
import { ipcClient } from '../../../bridge-client/ipc-client';
import { rpc } from '../../../bridge-client/requests';
import { productLinks } from '../../../platform/product-links';
import { appToast } from '../../../ui/app-toast';
import { useTranscriptSlotContext } from '../../transcript/transcript-slot-context';
import { defineToolCard } from '../tool-card';
import { type HandoffRequest, parseHandoffCall } from './handoff-request';
import { type SupportAction, type SupportContact, TalkToRealHumanCard } from './talk-to-real-human-card';

/** Taken from the environment when the pages are built. Nothing has a default. */
const SUPPORT_CONTACT: SupportContact = {
  name: import.meta.env.OSTRAL_SUPPORT_NAME,
  role: import.meta.env.OSTRAL_SUPPORT_ROLE,
  avatarSrc: import.meta.env.OSTRAL_SUPPORT_PICTURE_URL,
  liveChatUrl: productLinks.liveChat,
  scheduleCallUrl: productLinks.scheduleCall,
};

const REPORT_FAILED = 'Failed to submit support report';

/**
 * Resolves to false instead of rejecting when the report fails, so the card can keep its text for
 * another try.
 */
async function submitSupportReport(
  sessionId: string,
  { label, url }: SupportAction,
  text: string,
): Promise<boolean> {
  try {
    await rpc('session.submitBugReport', {
      sessionId,
      description: `Human handoff requested: ${label}\n\n${text}`,
    });
  } catch (error) {
    appToast.error(REPORT_FAILED, {
      description: error instanceof IpcCallError ? error.message : REPORT_FAILED,
    });
    return false;
  }
  appToast.success('Support report sent');
  // Not awaited: the report is already in, so a link that fails to open raises its own toast and
  // the answer stays true.
  ipcClient.openUrl(url).catch(() => appToast.error('Could not open support link'));
  return true;
}

function TalkToRealHumanSlot({ data }: { data: HandoffRequest }) {
  const { sessionId } = useTranscriptSlotContext();
  return (
    <TalkToRealHumanCard
      request={data}
      contact={SUPPORT_CONTACT}
      onSubmitSupportReport={(action, text) => submitSupportReport(sessionId, action, text)}
    />
  );
}

export const talkToRealHumanToolCard = defineToolCard({
  kind: 'talk-to-real-human',
  primitive: 'component-invocation',
  parse: parseHandoffCall,
  View: TalkToRealHumanSlot,
});
