/*
 * A button for one action of an announcement: a click opens the action's link, if it has one, and
 * marks the whole announcement as acknowledged.
 */
import type { AnnouncementAction } from '@ostral/contract/announcement';
import type { ComponentProps } from 'react';
import { openLink } from '../platform/open-link';
import { acknowledgeAnnouncement } from '../stores/app/announcement-store';
import { Button } from '../ui/button';

interface AnnouncementButtonProps extends ComponentProps<typeof Button> {
  announcementId: string;
  action: AnnouncementAction;
}

export function AnnouncementButton({ announcementId, action, ...props }: AnnouncementButtonProps) {
  function perform(): void {
    // The link is not waited for, so the announcement is acknowledged whether or not opening it
    // succeeds.
    if (action.url) void openLink(action.url);
    acknowledgeAnnouncement(announcementId);
  }
  // The remaining props are spread after onClick, so a caller that passes its own onClick replaces
  // perform and with it the acknowledgement.
  return (
    <Button onClick={perform} {...props}>
      {action.label}
    </Button>
  );
}
