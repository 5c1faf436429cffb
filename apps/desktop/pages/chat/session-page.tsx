/*
 * Lays out a session as a header above its conversation, with an optional files panel at the side.
 * The session's metadata and the state of its load arrive through separate hooks, and the page
 * combines them: without metadata there is only a plain header, and with it a failed load replaces
 * the chat but leaves the real header in place. Whether the files panel is open is local state,
 * shared by the buttons that show and hide it.
 */
import { MessageSquareOff } from 'lucide-react';
import { useState } from 'react';
import { PopHandsetActivation } from '../dictation/handset/pop-handset-activation';
import { SessionFilesPanel } from '../files/session-files-panel';
import { useSessionMeta } from '../stores/session/session-hooks';
import { TaskSessionHeader } from '../tasks/session/task-session-header';
import { EmptyMessage } from '../ui/empty-state';
import { ErrorState } from '../ui/error-state';
import { PageColumn } from '../ui/page-column';
import { PageHeader } from '../ui/page-header';
import { HideFilesButton, ShowFilesButton } from './header/session-files-toggle';
import { SessionHeader } from './header/session-header';
import { SessionChat } from './session-chat';
import { useSessionLoad } from './use-session-load';

interface SessionPageProps {
  sessionId: string;
  /** Shown as the working thread of a task: without labels, files and forking. */
  isTaskThread: boolean;
}

/** The screen of one session. It stays mounted, files panel and all, when the user moves to another. */
export function SessionPage({ sessionId, isTaskThread }: SessionPageProps) {
  const session = useSessionMeta(sessionId);
  // Called ahead of the early return below, as hooks must run in the same order on each render.
  const { hasFailed, retry } = useSessionLoad(sessionId);
  // Turned on from the session header and off from the panel's own header, so only one of the two
  // buttons is visible at a time. A task thread hides the panel even while this is true.
  const [filesPanelOpen, setFilesPanelOpen] = useState(false);

  // Until a load has failed, missing metadata shows just the title, so a session that is still
  // loading isn't reported as gone.
  if (!session) {
    return (
      <PageColumn>
        <PageHeader title="Session" />
        {hasFailed && <EmptyMessage icon={<MessageSquareOff />} title="This session no longer exists" />}
      </PageColumn>
    );
  }
  return (
    <div className="flex h-full min-w-0">
      <PageColumn>
        {isTaskThread ? (
          <TaskSessionHeader session={session} />
        ) : (
          <SessionHeader
            session={session}
            filesToggle={
              !filesPanelOpen && <ShowFilesButton session={session} onClick={() => setFilesPanelOpen(true)} />
            }
          />
        )}
        {hasFailed ? (
          <ErrorState
            title="Could not load this conversation"
            description="Its messages could not be read just now."
            onRetry={retry}
          />
        ) : (
          <SessionChat sessionId={session.id} isTaskThread={isTaskThread} />
        )}
      </PageColumn>
      {filesPanelOpen && !isTaskThread && (
        <aside aria-label="Files" className="flex w-85 shrink-0 flex-col border-l">
          <header className="titlebar-drag flex h-[50px] shrink-0 items-center justify-between pr-3 pl-4">
            <h2 className="font-semibold">Files</h2>
            <HideFilesButton onClick={() => setFilesPanelOpen(false)} />
          </header>
          <SessionFilesPanel workspaceId={session.workspaceId} sessionId={session.id} />
        </aside>
      )}
      <PopHandsetActivation />
    </div>
  );
}
