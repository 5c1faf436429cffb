/*
 * Stacks the banners above the screen's content and mounts the update card, command palette and
 * find bar once beside it, so they stay in place while the content changes.
 */
import type { ReactNode } from 'react';
import { AnnouncementBanner } from '../app/banners/announcement-banner';
import { ApiOutageBanner, TelemetryDisabledBanner } from '../app/banners/status-banners';
import { UpdateReadyCard } from '../app/banners/update-ready-card';
import { CommandPalette } from '../command-palette/command-palette';
import { FindInPageBar } from '../command-palette/find/find-in-page-bar';

/** The frame around every signed-in screen. */
export function MainLayout({ children }: { children: ReactNode }) {
  // `min-h-0` lets the content area shrink below its content's height when banners take up room.
  return (
    <>
      <AnnouncementBanner />
      <div className="flex min-h-0 flex-1 flex-col p-1.5">
        <ApiOutageBanner />
        <TelemetryDisabledBanner />
        <main className="panel-surface flex min-h-0 flex-1">{children}</main>
      </div>
      <UpdateReadyCard />
      <CommandPalette />
      <FindInPageBar />
    </>
  );
}
