/*
 * Shows an icon button that hands a path to the platform's save action and, once that reports a
 * save, shows a check mark for two seconds. One ref turns away clicks while a save is pending,
 * another holds the timer that takes the mark away.
 */
import { Check, Download } from 'lucide-react';
import { useEffect, useRef, useState } from 'react';
import { usePlatformActionsContext } from '../../platform/platform-actions';
import { IconButton } from '../../ui/icon-button';

const SAVED_MARK_MS = 2000;

interface DownloadButtonProps {
  filePath: string;
  title?: string;
  className?: string;
}

/** Saves a copy of a file through the save dialog. Absent where the page cannot show one. */
export function DownloadButton({ filePath, title = 'Download', className }: DownloadButtonProps) {
  const { onSaveFileAs } = usePlatformActionsContext();
  const [saved, setSaved] = useState(false);
  // A ref rather than state, because it changes at once: a second click that comes before the next
  // render is turned away too.
  const saving = useRef(false);
  const timer = useRef<ReturnType<typeof setTimeout>>(undefined);
  useEffect(() => () => clearTimeout(timer.current), []);
  if (!onSaveFileAs) return null;

  const save = async () => {
    if (saving.current) return;
    saving.current = true;
    try {
      if (!(await onSaveFileAs(filePath)).saved) return;
      setSaved(true);
      // Without this, the timer of a save made a second ago would end the new mark after one more
      // second.
      clearTimeout(timer.current);
      timer.current = setTimeout(() => setSaved(false), SAVED_MARK_MS);
    } catch (error) {
      console.error('Failed to download:', error);
    } finally {
      saving.current = false;
    }
  };

  return (
    <IconButton label={saved ? 'Saved!' : title} className={className} onClick={save}>
      {saved ? <Check className="text-success" /> : <Download />}
    </IconButton>
  );
}
