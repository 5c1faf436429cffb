/*
 * Shows the working folder as a pill in the composer and opens the menu that changes it. A choice
 * from the list and one from the system dialog both end in `select`, which records the folder and
 * tells the parent. The folder itself lives with the parent; only the open state of the popover is
 * kept here.
 */
import { Folder } from 'lucide-react';
import { memo, useEffect, useState } from 'react';
import { platformServices } from '../../bridge-client/platform-services';
import { usePlatformActionsContext } from '../../platform/platform-actions';
import { useHomeDir } from '../../stores/data/data-hooks';
import { appToast } from '../../ui/app-toast';
import { Popover, PopoverPanel, PopoverTrigger } from '../../ui/popover';
import type { WorkingDirectoryProps } from '../composer-props';
import { ComposerPill, pillVariant } from '../toolbar/composer-pill';
import { FolderMenu } from './folder-menu';
import { formatFolderLocation, pathBaseName, recordRecentWorkingDir } from './folder-paths';

/** Asks for the branch each time it is shown, since the agent may have switched it. */
function FolderTooltip({ folder, homeDir }: { folder: string; homeDir: string }) {
  const [branch, setBranch] = useState<string | null>(null);
  // A failed request leaves the branch line out. The caller keys this component by folder, so
  // another folder starts with no branch and a late answer for the old one cannot show up.
  useEffect(() => {
    platformServices.system.getGitBranch(folder).then(setBranch, () => setBranch(null));
  }, [folder]);
  return (
    <>
      <p className="font-semibold">Working directory</p>
      <p className="break-all text-muted-foreground">{formatFolderLocation(folder, homeDir)}</p>
      {branch && <p className="text-muted-foreground">on {branch}</p>}
    </>
  );
}

export const WorkingDirectoryBadge = memo(function WorkingDirectoryBadge({
  workingDirectory,
  onWorkingDirectoryChange,
  onSetDefaultFolder,
  sessionFolderPath,
  isEmptySession = false,
}: WorkingDirectoryProps & { isEmptySession?: boolean }) {
  // Until the home folder is known the empty string makes paths appear in full.
  const homeDir = useHomeDir() ?? '';
  const { onOpenFolderDialog } = usePlatformActionsContext();
  const [isOpen, setOpen] = useState(false);
  // The session's own folder counts as no choice: the pill then reads "Work in Folder" and the
  // menu offers no reset.
  const customFolder =
    workingDirectory && workingDirectory !== sessionFolderPath ? workingDirectory : undefined;

  function select(path: string): void {
    setOpen(false);
    recordRecentWorkingDir(path);
    onWorkingDirectoryChange?.(path);
  }

  // Returns the path as well as applying it, so that `setAsDefault` can go on with it. A cancelled
  // dialog gives no path and changes nothing.
  async function chooseFolder(): Promise<string | null | undefined> {
    setOpen(false);
    const path = await onOpenFolderDialog?.();
    if (path) select(path);
    return path;
  }

  // Uses the custom folder if there is one, and otherwise asks for one, which `select` also
  // applies to this session. That is why a failed save can say that the folder stays set. Without
  // a folder it ends quietly.
  async function setAsDefault(): Promise<void> {
    setOpen(false);
    const folder = customFolder ?? (await chooseFolder());
    if (folder && !(await onSetDefaultFolder?.(folder)))
      appToast.error("Couldn't save default folder", {
        description:
          'The current folder stays set for this session, but the workspace default was not updated.',
      });
  }

  // Does not record the path, since the session's own folder was not chosen by the user and would
  // only fill up the recent list.
  function reset(path: string): void {
    setOpen(false);
    onWorkingDirectoryChange?.(path);
  }

  // The dots after "Set as Default Folder" appear when a dialog will follow. The labels serve as
  // React keys in the menu, so they must differ from each other.
  const actions = [
    { label: 'Choose Folder…', run: chooseFolder },
    ...(onSetDefaultFolder
      ? [{ label: `Set as Default Folder${customFolder ? '' : '...'}`, run: setAsDefault }]
      : []),
    ...(customFolder && sessionFolderPath ? [{ label: 'Reset', run: () => reset(sessionFolderPath) }] : []),
  ];

  return (
    <Popover open={isOpen} onOpenChange={setOpen}>
      <PopoverTrigger asChild>
        <ComposerPill
          data-testid="working-directory"
          icon={<Folder className="size-4" />}
          label={customFolder ? pathBaseName(customFolder) : 'Work in Folder'}
          variant={pillVariant(isEmptySession, customFolder !== undefined)}
          indicator="chevron"
          menuState={isOpen ? 'open' : 'closed'}
          tooltip={
            customFolder ? (
              <FolderTooltip key={customFolder} folder={customFolder} homeDir={homeDir} />
            ) : (
              'Choose working directory'
            )
          }
          className="mx-0 bg-transparent shadow-none"
        />
      </PopoverTrigger>
      <PopoverPanel
        side="top"
        align="start"
        sideOffset={8}
        aria-label="Working directory"
        className="w-auto min-w-50 max-w-100 p-0"
      >
        <FolderMenu currentFolder={customFolder} homeDir={homeDir} onSelect={select} actions={actions} />
      </PopoverPanel>
    </Popover>
  );
});
