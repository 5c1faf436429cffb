/*
 * Lets the user choose the folder that an automation works in: the workspace default, a recent
 * folder or one from a folder dialog. The value is null for the default, 'none' for a new session
 * folder on each run, or else a path. A chosen path goes through `select`, which records it as
 * recent, rereads the recent ones and then tells the parent, while a return to the default just
 * reports null.
 */
import { Check, ChevronDown, Folder, FolderOpen } from 'lucide-react';
import { useState } from 'react';
import {
  pathBaseName,
  readRecentWorkingDirs,
  recordRecentWorkingDir,
  toHomeRelative,
} from '../../composer/working-directory/folder-paths';
import { usePlatformActionsContext } from '../../platform/platform-actions';
import { useHomeDir } from '../../stores/data/data-hooks';
import { cn } from '../../ui/cn';
import {
  DropdownItem,
  DropdownMenu,
  DropdownPanel,
  DropdownSeparator,
  DropdownTrigger,
} from '../../ui/dropdown-menu';
import { FIELD_STYLE } from '../../ui/field-style';

interface FolderRowProps {
  label: string;
  subtitle: string;
  checked?: boolean;
  /**
   * Left out on the row of the current value, where selecting changes nothing.
   */
  onSelect?: () => void;
}

function FolderRow({ label, subtitle, checked = false, onSelect }: FolderRowProps) {
  return (
    <DropdownItem role="menuitemradio" aria-checked={checked} onSelect={onSelect}>
      <Folder />
      <span className="wrap-anywhere min-w-0 flex-1 whitespace-normal">
        {label}
        <span className="block text-muted-foreground text-xs">{subtitle}</span>
      </span>
      {checked && <Check />}
    </DropdownItem>
  );
}

interface WorkingFolderPickerProps {
  value: string | null;
  /**
   * Serves as the subtitle of the default row; without it that row says that none is set.
   */
  workspaceDefault: string | undefined;
  onChange: (folder: string | null) => void;
}

export function AutomationWorkingFolderPicker({
  value,
  workspaceDefault,
  onChange,
}: WorkingFolderPickerProps) {
  const homeDir = useHomeDir() ?? '';
  const { onOpenFolderDialog } = usePlatformActionsContext();
  // The function itself is passed, so the stored list is read for the first render and not again
  // on each one.
  const [recentFolders, setRecentFolders] = useState(readRecentWorkingDirs);
  // The current folder and the workspace default have rows of their own and would otherwise appear
  // twice.
  const otherFolders = recentFolders.filter((path) => path !== value && path !== workspaceDefault);
  // One that was set up without a folder stays so when the workspace gets a default one.
  const describe = (path: string) =>
    path === 'none'
      ? { label: 'Session folder', subtitle: 'A new one for each run' }
      : { label: pathBaseName(path), subtitle: toHomeRelative(path, homeDir) };

  function select(path: string) {
    recordRecentWorkingDir(path);
    // The state is a copy that does not follow the stored list. Without this reread, a folder just
    // chosen could be missing from the menu once the user moves on to another.
    setRecentFolders(readRecentWorkingDirs());
    onChange(path);
  }

  async function chooseFolder() {
    // Gives undefined where the platform offers no folder dialog. An empty result of either kind
    // leaves the value as it was.
    const path = await onOpenFolderDialog?.();
    if (path) select(path);
  }

  return (
    <DropdownMenu>
      <DropdownTrigger className={cn(FIELD_STYLE, 'flex h-8 w-42 items-center justify-between gap-2 pr-2.5')}>
        <span className="truncate">{value ? describe(value).label : 'Workspace default'}</span>
        <ChevronDown className="size-3.5 shrink-0 text-muted-foreground" />
      </DropdownTrigger>
      <DropdownPanel align="end" sideOffset={6} className="w-75">
        <FolderRow
          label="Workspace default"
          subtitle={workspaceDefault ? toHomeRelative(workspaceDefault, homeDir) : 'No default set'}
          checked={!value}
          onSelect={() => onChange(null)}
        />
        {value && (
          <>
            <DropdownSeparator />
            <FolderRow {...describe(value)} checked />
          </>
        )}
        {otherFolders.length > 0 && <DropdownSeparator />}
        {otherFolders.map((path) => (
          <FolderRow key={path} {...describe(path)} onSelect={() => select(path)} />
        ))}
        <DropdownSeparator />
        <DropdownItem onSelect={() => void chooseFolder()}>
          <FolderOpen />
          Choose folder…
        </DropdownItem>
      </DropdownPanel>
    </DropdownMenu>
  );
}
