export interface AnnouncementAction {
  label: string;
  /** An external link, or one of the application's own. Without it the button only acknowledges. */
  url?: string;
}

/** As the backend published it. The main process checks only the id, so pages must allow for gaps. */
export interface Announcement {
  id: string;
  surface?: 'modal' | 'banner';
  title?: string;
  bodyMarkdown?: string;
  cta?: AnnouncementAction;
  secondaryCta?: AnnouncementAction;
  dismissible?: boolean;
}
