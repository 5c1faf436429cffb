/*
 * Lays out a session's screen: a header, the chat or an error in its place, and a files panel that
 * can stand beside them. The session's list entry and the load of its messages are followed
 * separately. A failed load without an entry means that the session is gone, while a failed load
 * with one offers a retry and keeps the header. A task's thread gets its own header and no files
 * panel.
 */
import { MessageSquareOff } from 'lucide-react';
import { useCallback, useState } from 'react';
import { PopHandsetActivation } from '../dictation/handset/pop-handset-activation';
import { SessionFilesPanel } from '../files/session-files-panel';
import { navigate } from '../routes/navigation';
import { useSessionMeta } from '../stores/session/session-hooks';
import { Button } from '../ui/button';
import { EmptyMessage } from '../ui/empty-state';
import { ErrorState } from '../ui/error-state';
import { PageColumn } from '../ui/page-column';
import { PageHeader } from '../ui/page-header';
import { HideFilesButton, ShowFilesButton } from './header/session-files-toggle';
import { SessionHeader } from './header/session-header';
import { SessionChat } from './session-chat';
import { TaskSessionHeader } from './task/task-session-header';
import { useSessionLoad } from './use-session-load';

interface SessionPageProps {
  sessionId: string;
  /** Shown as the working thread of a task: without labels, files and forking. */
  isTaskThread: boolean;
}

/** The screen of one session. It stays mounted, files panel and all, when the user moves to another. */
export function SessionPage({ sessionId, isTaskThread }: SessionPageProps) {
  const session = useSessionMeta(sessionId);
  // Called ahead of the early return, as hooks must be. It also has to run for an id without an
  // entry, because its failure is what tells a missing session from one that has not arrived yet.
  const { hasFailed, retry } = useSessionLoad(sessionId);
  // Belongs to the page and not to the session, so an open panel stays open on a switch. In a
  // task's thread the value is kept but has no effect.
  const [filesPanelOpen, setFilesPanelOpen] = useState(false);
  // A stable callback, without which the memo on ShowFilesButton would never spare a render.
  const showFiles = useCallback(() => setFilesPanelOpen(true), []);

  // Until the load fails only the plain title is shown, so a session that is still on its way is
  // not reported as gone.
  if (!session) {
    return (
      <PageColumn>
        <PageHeader title="Session" />
        {hasFailed && <EmptyMessage icon={<MessageSquareOff />} title="This session no longer exists" />}
      </PageColumn>
    );
  }
  return (
    <div className="@container relative flex h-full min-w-0">
      <PageColumn>
        {isTaskThread ? (
          <TaskSessionHeader session={session} />
        ) : (
          <SessionHeader
            session={session}
            filesToggle={
              !filesPanelOpen && (
                <ShowFilesButton
                  workspaceId={session.workspaceId}
                  sessionId={session.id}
                  onClick={showFiles}
                />
              )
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
        // Where both do not fit, the panel lies over the chat.
        <aside
          aria-label="Files"
          className="inset-y-0 right-0 flex w-85 shrink-0 flex-col border-l @max-3xl:absolute @max-3xl:z-panel @max-3xl:bg-paper @max-3xl:shadow-floating"
        >
          <header className="titlebar-drag flex h-[50px] shrink-0 items-center gap-1 pr-3 pl-4">
            <h2 className="flex-1 font-semibold">Files</h2>
            <Button
              variant="ghost"
              size="xs"
              className="titlebar-no-drag text-muted-foreground"
              onClick={() => navigate({ kind: 'files' })}
            >
              All files
            </Button>
            <HideFilesButton onClick={() => setFilesPanelOpen(false)} />
          </header>
          <SessionFilesPanel workspaceId={session.workspaceId} sessionId={session.id} />
        </aside>
      )}
      <PopHandsetActivation />
    </div>
  );
}
