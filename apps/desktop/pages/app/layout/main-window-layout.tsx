import { lazy, type ReactNode, Suspense, useState } from 'react';
import { EscapeInterruptProvider } from '../../composer/escape-interrupt';
import { useAnnouncement } from '../../stores/app/announcement-store';
import { useActiveWorkspaceId } from '../../stores/workspace/workspace-state';
import { TasksAgentSlot } from '../../tasks/agent/tasks-agent-slot';
import { SplashScreen } from '../../ui/splash-screen';
import { AppLayout } from './app-layout';

/** Its Markdown is a good part of the page's code, which a window that starts can do without. */
const AnnouncementBanner = lazy(async () => ({
  default: (await import('../banners/announcement-banner')).AnnouncementBanner,
}));

/** The banner takes the top of the window, and with it the room for the macOS window buttons. */
const BELOW_BANNER = { '--announcement-banner-offset': '51px', '--traffic-light-clearance': '12px' };

/** The frame around every signed-in screen. */
export function MainWindowLayout({ children }: { children: ReactNode }) {
  const [isFocusedMode] = useState(
    () => new URLSearchParams(window.location.search).get('focused') === 'true',
  );
  const showsBanner = useAnnouncement('banner') !== null && !isFocusedMode;
  const workspaceId = useActiveWorkspaceId();
  if (!workspaceId) return <SplashScreen />;

  return (
    <div className="flex min-h-0 flex-1 flex-col" style={showsBanner ? BELOW_BANNER : undefined}>
      <Suspense>{showsBanner && <AnnouncementBanner />}</Suspense>
      <EscapeInterruptProvider>
        <AppLayout isFocusedMode={isFocusedMode}>{children}</AppLayout>
      </EscapeInterruptProvider>
      <TasksAgentSlot workspaceId={workspaceId} />
    </div>
  );
}
