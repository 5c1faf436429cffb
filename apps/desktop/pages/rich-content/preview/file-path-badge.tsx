/*
 * Shows a file path as a short badge in the preview header. Where the platform can open or reveal
 * files, the badge also carries a menu of these actions, reached by a click or as a context menu.
 */
import { splitStoredName } from '@ostral/core/files/stored-name';
import { ExternalLink, FolderOpen } from 'lucide-react';
import { fileManagerLabel } from '../../platform/file-manager-label';
import { usePlatformActionsContext } from '../../platform/platform-actions';
import { ContextMenu, ContextMenuPanel, ContextMenuRow, ContextMenuTrigger } from '../../ui/context-menu';
import { DropdownItem, DropdownMenu, DropdownPanel, DropdownTrigger } from '../../ui/dropdown-menu';
import { PreviewHeaderBadge } from './preview-header-badge';

/** The file's name with its parent folder. That of an attachment's copy says nothing. */
function shortPathLabel(path: string): string {
  // "/docs/reports/q3.pdf" gives "reports/q3.pdf", with either kind of slash. A path without a
  // folder, or one that ends in a slash, doesn't match and is shown whole.
  const [label = path] = /[^\\/]*[\\/][^\\/]+$/.exec(path) ?? [];
  // Only the last part is split. If it carries a stored id, the label is the bare name, without
  // the folder.
  const { id, name } = splitStoredName(label.replace(/^.*[\\/]/, ''));
  return id ? name : label;
}

export function FilePathBadge({ filePath }: { filePath: string }) {
  const { onOpenFileExternal, onRevealInFinder } = usePlatformActionsContext();
  const badge = <PreviewHeaderBadge label={shortPathLabel(filePath)} title={filePath} shrinkable />;
  if (!onOpenFileExternal && !onRevealInFinder) return badge;

  // Both menus offer the same actions but need their own kind of row, so the row component is
  // passed in.
  const items = (Item: typeof DropdownItem | typeof ContextMenuRow) => (
    <>
      {onOpenFileExternal && (
        <Item onSelect={() => onOpenFileExternal(filePath)}>
          <ExternalLink /> Open
        </Item>
      )}
      {onRevealInFinder && (
        <Item onSelect={() => onRevealInFinder(filePath)}>
          <FolderOpen /> {fileManagerLabel('Reveal in Finder')}
        </Item>
      )}
    </>
  );

  // Both triggers use `asChild` and so share the one badge, which becomes a button because it
  // opens a menu.
  return (
    <ContextMenu>
      <DropdownMenu>
        <ContextMenuTrigger asChild>
          <DropdownTrigger asChild>{badge}</DropdownTrigger>
        </ContextMenuTrigger>
        <DropdownPanel align="center" sideOffset={6}>
          {items(DropdownItem)}
        </DropdownPanel>
      </DropdownMenu>
      <ContextMenuPanel>{items(ContextMenuRow)}</ContextMenuPanel>
    </ContextMenu>
  );
}
