import { appToast, UNTIL_CLOSED } from './app-toast';

type Describe = (names: readonly string[]) => { title: string; description: string };

interface Notice {
  toast?: string | number;
  place: string;
  names: Set<string>;
  describe: Describe;
}

const notices = new Set<Notice>();

function show(notice: Notice): void {
  const { title, description } = notice.describe([...notice.names]);
  const onDismiss = () => notices.delete(notice);
  notice.toast = appToast.error(title, { id: notice.toast, description, onDismiss, ...UNTIL_CLOSED });
}

/** Says which files do not go along, until they do. `place` is the draft or the chat for whose message they were chosen. */
export function showRefusedFiles(place: string, names: readonly string[], describe: Describe): void {
  if (names.length === 0) return;
  const notice = { place, names: new Set(names), describe };
  notices.add(notice);
  show(notice);
}

export function noteAttachedFile(place: string, name: string): void {
  for (const notice of notices) {
    if (notice.place !== place || !notice.names.delete(name)) continue;
    if (notice.names.size > 0) show(notice);
    else appToast.dismiss(notice.toast);
  }
}
