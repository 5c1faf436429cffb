/*
 * Binds the chat view to one session of the store. SessionChat looks the session up, and
 * BoundChatView gathers its draft, options and model choice along with the shared labels, skills
 * and integrations. Handlers built from the session and workspace ids carry the user's changes
 * back through the store or by direct request. A task's thread goes the same way, with a few props
 * replaced at the end.
 */
import {
  isSessionConnectionUnavailable,
  resolveEffectiveConnectionSlug,
} from '@ostral/core/llm-connections/connection-slug';
import { useContext, useMemo } from 'react';
import { ActionCardTray } from '../action-cards/tray/action-card-tray';
import { resource, rpc } from '../bridge-client/requests';
import { ChatView } from '../chat/chat-view';
import type { ChatViewProps } from '../chat/chat-view-props';
import type { ComposerSubmitHandler, ModelChoiceProps } from '../composer/composer-props';
import { renderAddLabelPopover } from '../edit-popover/add-label-popover';
import { openLink } from '../platform/open-link';
import { useIntegrations, useLabels, useLlmConnections, useResource } from '../stores/data/data-hooks';
import type { ClientSession } from '../stores/session/reducer/client-session';
import { showFailure } from '../stores/session/session-failures';
import {
  useIsSessionLoaded,
  useSession,
  useSessionDraft,
  useSessionOptions,
} from '../stores/session/session-hooks';
import { sessionStore } from '../stores/session/session-store';
import { rendererErrorReporter } from '../telemetry/error-reporter';
import { reportActionFailure } from '../telemetry/report-action-failure';
import { ChatInputRefContext } from './chat-input-ref-context';
import { useTakeOver } from './opening-chat';

/** The composer empties at once, so a message that is refused goes back into the draft. */
function sendFromComposer(sessionId: string): ComposerSubmitHandler {
  return async (text, attachments, skillSlugs, options, badges) => {
    // The options are spread last, so a key they share with the other extras would win.
    const extras = { attachments, skillSlugs, badges, ...options };
    // Text and attachments are what goes back; skills, badges and options of the refused message
    // are not restored.
    if (!(await sessionStore.sendMessage(sessionId, text, extras)))
      sessionStore.returnToDraft(sessionId, text, attachments);
  };
}

/**
 * Reports a failure and resolves to false instead of rejecting, so the caller has a plain boolean
 * to act on. It changes the workspace's default, while onWorkingDirectoryChange below is for the
 * open session.
 */
async function setWorkspaceDefaultFolder(workspaceId: string, dir: string): Promise<boolean> {
  try {
    await resource('workspaces', 'update', { workspaceId, key: 'workingDirectory', value: dir });
    return true;
  } catch (error) {
    rendererErrorReporter.reportError('Failed to set workspace default working directory', error, {
      'error.type': 'workspace_default_working_dir_failed',
    });
    return false;
  }
}

/** What a chat's controls do to its session. */
function bindControls(sessionId: string, workspaceId: string) {
  // Needs nothing but the two ids. The handlers call the store when they run and capture no
  // session state, so they cannot go stale between renders. The `satisfies` at the end types their
  // parameters from ChatViewProps and still keeps the exact set of keys.
  return {
    onSendMessage: sendFromComposer(sessionId),
    onRetryLastMessage: () => sessionStore.retryLastMessage(sessionId),
    // The store has told the user of a failure.
    onForkAssistantMessage: (uuid) => sessionStore.forkAtMessage(sessionId, uuid).catch(() => undefined),
    onInputChange: (text) => sessionStore.setInput(sessionId, text),
    onLateInput: (change) => sessionStore.changeInput(sessionId, change),
    onAttachmentsChange: (attachments) => sessionStore.setAttachments(sessionId, attachments),
    onLateAttachment: (attachment) => sessionStore.addAttachment(sessionId, attachment),
    // The store gets null for "no label", also when the view passes undefined.
    onLabelChange: (labelId) => sessionStore.updateLabel(sessionId, labelId ?? null),
    // The catch turns a rejection into a message for the user, so the view need not handle one.
    // The model and connection handlers below do likewise.
    onWorkingDirectoryChange: (dir) =>
      sessionStore
        .runCommand(sessionId, { type: 'updateWorkingDirectory', dir })
        .catch((error: unknown) => showFailure('Failed to change folder', error)),
    onSetDefaultFolder: (dir) => setWorkspaceDefaultFolder(workspaceId, dir),
    onModelChange: (model, connection) =>
      rpc('session.setModel', { sessionId, workspaceId, model, connection }).catch((error: unknown) =>
        showFailure('Failed to change model', error),
      ),
    onConnectionChange: (connectionSlug) =>
      sessionStore
        .runCommand(sessionId, { type: 'setConnection', connectionSlug })
        .catch((error: unknown) =>
          reportActionFailure('Failed to change connection', 'connection_change_failed', error),
        ),
    onEffortChange: (effort) => sessionStore.updateOptions(sessionId, { effort }),
    onUltrathinkChange: (ultrathinkEnabled) => sessionStore.updateOptions(sessionId, { ultrathinkEnabled }),
    onContextWindowBeforeCompactionChange: (tokens) =>
      sessionStore.updateOptions(sessionId, { contextWindowBeforeCompaction: tokens }),
    onImageModelChange: (imageModel) => sessionStore.updateOptions(sessionId, { imageModel }),
  } satisfies Partial<ChatViewProps>;
}

function useModelChoice({ id, model, llmConnection, entries }: ClientSession): ModelChoiceProps {
  const { llmConnections } = useLlmConnections();
  const { effort, contextWindowBeforeCompaction, imageModel } = useSessionOptions(id);
  // With an empty connection list nothing is called unavailable, since there is nothing yet to
  // compare the session's connection with.
  const connectionUnavailable =
    llmConnections.length > 0 && isSessionConnectionUnavailable(llmConnection, llmConnections);
  const slug = resolveEffectiveConnectionSlug(llmConnection, llmConnections);
  // The session's own model comes first, then the default of the effective connection, then an
  // empty string when that connection is not listed or has no default. The connection is fixed
  // once the chat has entries, unless it is unavailable: 3 entries with a working connection lock
  // it, while 0 entries or an unavailable connection leave the choice open.
  return {
    currentModel:
      model || (llmConnections.find((connection) => connection.slug === slug)?.defaultModel ?? ''),
    connectionUnavailable,
    connectionFixed: entries.length > 0 && !connectionUnavailable,
    effort,
    contextWindowBeforeCompaction,
    imageModel,
  };
}

/** What belongs to a chat of its own. */
const WITHOUT_IN_TASK_THREAD = {
  integrations: [],
  labels: [],
  onLabelChange: undefined,
  renderAddLabelPopover: undefined,
  onForkAssistantMessage: undefined,
};

/**
 * Kept apart from SessionChat so that these hooks run only with a session present. Behind an early
 * return in one component, their number would change between renders.
 */
function BoundChatView({ session, isTaskThread }: { session: ClientSession; isTaskThread?: boolean }) {
  const { id, workspaceId } = session;
  const isLoaded = useIsSessionLoaded(id);
  const draft = useSessionDraft(id);
  // Spreading makes a new array each time, so the memo keeps one identity for as long as the
  // draft's attachments are the same.
  const attachments = useMemo(() => [...draft.attachments], [draft.attachments]);
  const { ultrathinkEnabled } = useSessionOptions(id);
  const { textareaRef } = useContext(ChatInputRefContext);
  const { labels } = useLabels();
  const { data: skills } = useResource('skills');
  const { data: integrations } = useIntegrations();
  const modelChoice = useModelChoice(session);
  // Outside a provider textareaRef is undefined. The passing composer is then still ended, and
  // only the move of caret and focus is skipped.
  useTakeOver(id, textareaRef);
  // Bound anew only when an id changes, so the handlers keep their identity through the renders
  // that typing causes.
  const controls = useMemo(() => bindControls(id, workspaceId), [id, workspaceId]);
  // The order of the props matters. The task thread's set has to stay last, because its empty
  // lists and undefined handlers replace values given above it; placed earlier, the labels, the
  // integrations and the label popover would come back. A false or missing isTaskThread spreads
  // nothing.
  return (
    <ChatView
      {...modelChoice}
      {...controls}
      session={session}
      workspaceId={workspaceId}
      textareaRef={textareaRef}
      messagesLoading={!isLoaded}
      actionCardTray={<ActionCardTray workspaceId={workspaceId} sessionId={id} onOpenUrl={openLink} />}
      integrations={integrations}
      skills={skills}
      labels={labels}
      renderAddLabelPopover={renderAddLabelPopover}
      inputValue={draft.input}
      attachmentsValue={attachments}
      ultrathinkEnabled={ultrathinkEnabled}
      workingDirectory={session.workingDirectory}
      sessionFolderPath={session.sessionFolderPath}
      onRespondToUserInput={sessionStore.respondToUserInput}
      onRespondToPermissionRequest={sessionStore.respondToPermissionRequest}
      onContinueBrowserWaitForUser={sessionStore.continueBrowserWaitForUser}
      onOpenBrowserWaitChromeTab={sessionStore.openBrowserWaitChromeTab}
      {...(isTaskThread && WITHOUT_IN_TASK_THREAD)}
    />
  );
}

/** A full-size chat bound to a session of the store. */
export function SessionChat({ sessionId, isTaskThread }: { sessionId: string; isTaskThread?: boolean }) {
  // No key is set on the bound view, so a switch between two sessions reuses the mounted one. Its
  // hooks and effects must therefore depend on the session id.
  const session = useSession(sessionId);
  return session ? <BoundChatView session={session} isTaskThread={isTaskThread} /> : null;
}
