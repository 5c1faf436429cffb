import { appToast, UNTIL_CLOSED } from './app-toast';

interface Notice {
  toast: string | number;
  place: string;
  names: Set<string>;
}

const notices = new Set<Notice>();

/** Says which files do not go along, until they do. `place` is the draft or the chat for whose message they were chosen. */
export function showRefusedFiles(
  place: string,
  names: readonly string[],
  title: string,
  description: string,
): void {
  const toast = appToast.error(title, { description, ...UNTIL_CLOSED });
  notices.add({ toast, place, names: new Set(names) });
}

export function noteAttachedFile(place: string, name: string): void {
  for (const notice of notices) {
    if (notice.place !== place || !notice.names.delete(name) || notice.names.size > 0) continue;
    appToast.dismiss(notice.toast);
    notices.delete(notice);
  }
}
