/*
 * Shows the current banner announcement with its text, its optional action buttons and a dismiss
 * button. The buttons and the dismissal acknowledge it in the announcement store, from which this
 * component reads what to show.
 */
import { X } from 'lucide-react';
import { MarkdownRenderer } from '../../rich-content/markdown/markdown-renderer';
import { acknowledgeAnnouncement, useAnnouncement } from '../../stores/app/announcement-store';
import { IconButton } from '../../ui/icon-button';
import { AnnouncementButton } from '../announcement-button';

/** A strip across the top of the window, while an announcement is meant for it. */
export function AnnouncementBanner() {
  const announcement = useAnnouncement('banner');
  if (!announcement) return null;
  // The order matters: defaults are evaluated from left to right, so title must be settled before
  // the body can fall back on it. An announcement with only a title thus shows that title as its
  // text.
  const { id, title = '', bodyMarkdown = title, cta, secondaryCta, dismissible } = announcement;
  // The strip serves as a handle for dragging the window. Links and buttons are exempted from
  // that, since a drag region would swallow their clicks. The dismiss button is left out only for
  // an explicit false, so a missing dismissible counts as true.
  return (
    <aside
      aria-label="Announcement"
      className="titlebar-drag box-content flex h-[50px] shrink-0 select-none items-center gap-3 border-b bg-[color-mix(in_srgb,var(--info)_10%,var(--background))] pr-3 pl-[84px]"
    >
      <div className="min-w-0 flex-1 font-medium text-xs [&_a]:[app-region:no-drag] [&_p]:my-0 [&_p]:truncate">
        <MarkdownRenderer mode="minimal">{bodyMarkdown}</MarkdownRenderer>
      </div>
      <div className="titlebar-no-drag flex shrink-0 items-center gap-2">
        {cta && <AnnouncementButton announcementId={id} action={cta} size="xs" />}
        {secondaryCta && (
          <AnnouncementButton announcementId={id} action={secondaryCta} size="xs" variant="outline" />
        )}
        {dismissible !== false && (
          <IconButton label="Dismiss announcement" size="sm" onClick={() => acknowledgeAnnouncement(id)}>
            <X />
          </IconButton>
        )}
      </div>
    </aside>
  );
}
