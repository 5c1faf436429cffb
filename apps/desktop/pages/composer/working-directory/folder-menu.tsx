/*
 * Shows the folders a session can work in, with a list of actions below them. The current folder
 * comes first as a checked row that cannot be chosen, then the recent ones by name. A click only
 * calls `onSelect` or the action's `run`; closing the menu and storing the choice are left to the
 * caller.
 */
import { Check, Folder } from 'lucide-react';
import { useState } from 'react';
import {
  Command,
  CommandEmpty,
  CommandInput,
  CommandItem,
  CommandList,
  CommandSeparator,
} from '../../ui/command';
import { formatFolderLocation, pathBaseName, readRecentWorkingDirs } from './folder-paths';

/**
 * Counts the recent folders without the current one: five show no filter field, six do.
 */
const MAX_ROWS_WITHOUT_FILTER = 5;

/**
 * With the home folder `/home/me`, the path `/home/me/work/berg` reads "berg" followed by a muted
 * "in work/berg".
 */
function FolderText({ path, homeDir }: { path: string; homeDir: string }) {
  return (
    <>
      <Folder />
      {/* Where it is synchronised, a path is long, and only its end tells one client's folder from another's. */}
      <span className="wrap-anywhere min-w-0 flex-1">
        {pathBaseName(path)}{' '}
        <span className="text-muted-foreground text-xs">{formatFolderLocation(path, homeDir)}</span>
      </span>
    </>
  );
}

interface FolderMenuProps {
  /** Absent while the session works in its own folder. */
  currentFolder?: string;
  homeDir: string;
  onSelect: (path: string) => void;
  actions: { label: string; run: () => void }[];
}

export function FolderMenu({ currentFolder, homeDir, onSelect, actions }: FolderMenuProps) {
  // Read once on mount, so the rows do not move while the menu is in use, and a folder recorded
  // later appears only after a remount. The current folder is left out because it has its own row.
  // `filter` returns a new array, so the sort does not touch the one that was read.
  const [folders] = useState(() =>
    readRecentWorkingDirs()
      .filter((path) => path !== currentFolder)
      .sort((a, b) => pathBaseName(a).toLowerCase().localeCompare(pathBaseName(b).toLowerCase())),
  );
  const canFilter = folders.length > MAX_ROWS_WITHOUT_FILTER;

  // Without a filter field the list itself must be the tab stop, or the arrow keys could not reach
  // its rows. Row values hold both name and path, so the filter matches either. The actions sit
  // outside `Command` and stay visible whatever is typed.
  return (
    <>
      {(currentFolder || folders.length > 0) && (
        <Command
          label="Folders"
          tabIndex={canFilter || folders.length === 0 ? -1 : 0}
          shouldFilter={canFilter}
          className="border-b"
        >
          {canFilter && <CommandInput placeholder="Filter folders..." />}
          <CommandList className="max-h-[min(20rem,40vh)]">
            <CommandEmpty>No folders found</CommandEmpty>
            {currentFolder && (
              <CommandItem
                disabled
                value={`current-${currentFolder}`}
                className="bg-foreground/4 data-[disabled=true]:opacity-100"
              >
                <FolderText path={currentFolder} homeDir={homeDir} />
                <Check />
              </CommandItem>
            )}
            {currentFolder && folders.length > 0 && <CommandSeparator />}
            {folders.map((path) => (
              <CommandItem key={path} value={`${pathBaseName(path)} ${path}`} onSelect={() => onSelect(path)}>
                <FolderText path={path} homeDir={homeDir} />
              </CommandItem>
            ))}
          </CommandList>
        </Command>
      )}
      <div className="flex flex-col p-1">
        {actions.map(({ label, run }) => (
          <button
            key={label}
            type="button"
            className="rounded-md px-2 py-1 text-left text-sm outline-none hover:bg-foreground/6 focus-visible:bg-foreground/6"
            onClick={run}
          >
            {label}
          </button>
        ))}
      </div>
    </>
  );
}
